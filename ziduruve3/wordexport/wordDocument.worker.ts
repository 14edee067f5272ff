import type { DocxMode } from './model'
import { fetchExportImage } from './pictures'
import { parseDocxSections } from './reading/blocks'
import type { Picture } from './writing/runs'
import { buildWordDocument } from './writing/wordDocument'

export interface DocumentRequest {
  html: string
  mode: DocxMode
  toc: boolean
  inParts: boolean
}

/** One question at a time, and at the end the file, in one part or several. */
export type WriterMessage =
  { drawn: string } | { url: string } | { base64: string } | { isWritten: true }

/** Each part is a text of its own, and no text can hold more than about 400 MB. */
const PART_BYTES = 12 * 1024 * 1024

let receiveAnswer: (answer: never) => void
let lastAnswer: Promise<unknown> = Promise.resolve()

function askPage<Answer>(question: WriterMessage): Promise<Answer> {
  const answer = lastAnswer.then(() => {
    postMessage(question)
    return new Promise<Answer>((resolve) => (receiveAnswer = resolve))
  })
  lastAnswer = answer
  return answer
}

const help = {
  async rasterize(picture: Blob) {
    const drawn = `data:${picture.type};base64,${await toBase64(picture)}`
    return askPage<ImageBitmap | undefined>({ drawn })
  },
  askHost: (url: string) => askPage<[data: string, width: number, height: number]>({ url }),
}

function toBase64(bytes: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => {
      const address = String(reader.result ?? '')
      const base64 = address.slice(address.indexOf(',') + 1)
      // What is longer than a text may be comes back empty, and not as an error.
      if (base64) resolve(base64)
      else reject(new Error('The document is too large'))
    }
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(bytes)
  })
}

async function write({ html, mode, toc, inParts }: DocumentRequest): Promise<void> {
  const pictures = new Map<string, Promise<Picture>>()
  // Above most entries stand the same few icons.
  function loadPicture(src: string): Promise<Picture> {
    const picture = pictures.get(src) ?? fetchExportImage(src, help)
    pictures.set(src, picture)
    return picture
  }
  const model = parseDocxSections(html, mode)
  const file = new Blob([await buildWordDocument(model, { mode, toc, loadPicture })])
  const length = inParts ? PART_BYTES : file.size
  for (let start = 0; start < file.size; start += length) {
    const base64 = await toBase64(file.slice(start, start + length))
    postMessage({ base64 } satisfies WriterMessage)
  }
  postMessage({ isWritten: true } satisfies WriterMessage)
}

let started = false

onmessage = ({ data }: MessageEvent) => {
  if (started) return receiveAnswer(data as never)
  started = true
  write(data as DocumentRequest).catch(reportError)
}
