import type { DocxMode } from './model'
import { fetchExportImage } from './pictures'
import { parseDocxSections } from './reading/blocks'
import { buildWordDocument } from './writing/wordDocument'

export interface DocumentRequest {
  html: string
  mode: DocxMode
  toc: boolean
}

/** One question at a time, and at the end the file. */
export type WriterMessage = { drawing: Blob } | { url: string } | { base64: string }

let receiveAnswer: (answer: never) => void

function askPage<Answer>(question: WriterMessage): Promise<Answer> {
  postMessage(question)
  return new Promise<Answer>((resolve) => (receiveAnswer = resolve))
}

const help = {
  rasterize: (drawing: Blob) => askPage<ImageBitmap | undefined>({ drawing }),
  askHost: (url: string) => askPage<[data: string, width: number, height: number]>({ url }),
}

function toBase64(bytes: ArrayBuffer): Promise<string> {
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
    reader.readAsDataURL(new Blob([bytes]))
  })
}

async function write({ html, mode, toc }: DocumentRequest): Promise<void> {
  const loadPicture = (src: string) => fetchExportImage(src, help)
  const model = parseDocxSections(html, mode)
  const base64 = await toBase64(await buildWordDocument(model, { mode, toc, loadPicture }))
  postMessage({ base64 } satisfies WriterMessage)
}

let started = false

onmessage = ({ data }: MessageEvent) => {
  if (started) return receiveAnswer(data as never)
  started = true
  write(data as DocumentRequest).catch(reportError)
}
