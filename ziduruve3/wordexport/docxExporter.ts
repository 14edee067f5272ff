import { stillPicture } from '@shared/pictures/stillPicture'
import { ExporterCommands } from '../bridge/exporterCommands'
import type { DocxMode } from './model'
import type { DocumentRequest, WriterMessage } from './wordDocument.worker'

/** Only a page can. */
async function rasterize(address: string): Promise<ImageBitmap | undefined> {
  const image = new Image()
  try {
    image.src = (await stillPicture(address)) ?? ''
    await image.decode()
    return await createImageBitmap(image)
  } catch {
    return undefined
  }
}

export class DocxExporter extends ExporterCommands {
  /** Sends the view form of a document to the host as the message "docx", or rejects. */
  async export(html: string, mode: DocxMode, toc: boolean, inParts = false): Promise<void> {
    await this.write({ html, mode, toc, inParts })
    if (inParts) this.send('')
  }

  private send(base64: string): void {
    this.sendToClientString('docx', 'base64', base64)
  }

  /** In a worker: a long journal takes minutes, during which the window would not answer. */
  private write(request: DocumentRequest): Promise<void> {
    const worker = new Worker(new URL('./wordDocument.worker.ts', import.meta.url), {
      type: 'module',
    })
    return new Promise<void>((resolve, reject) => {
      worker.onmessage = async ({ data }: MessageEvent<WriterMessage>) => {
        if ('isWritten' in data) resolve()
        else if ('base64' in data) this.send(data.base64)
        else if ('url' in data) worker.postMessage(await this.resFetcher(data.url, 'image'))
        else worker.postMessage(await rasterize(data.drawn))
      }
      worker.onerror = ({ message }) => reject(new Error(message ?? 'The export did not start'))
      worker.postMessage(request)
    }).finally(() => worker.terminate())
  }
}
