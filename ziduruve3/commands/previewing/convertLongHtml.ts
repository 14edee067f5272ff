import type { ConversionMode } from '../../formats/conversion'
import type { convert } from '../../formats/html/htmlToEditorHtml'

export interface HtmlRequest {
  html: string
  mode: ConversionMode
}
export type HtmlReply = Awaited<ReturnType<typeof convert>>

/** `convert` in a worker: a year of entries takes seconds, during which the window would not answer. */
export function convertLongHtml(request: HtmlRequest): Promise<HtmlReply> {
  const worker = new Worker(new URL('./html.worker.ts', import.meta.url), { type: 'module' })
  return new Promise<HtmlReply>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<HtmlReply>) => resolve(data)
    worker.onerror = ({ message }) => reject(new Error(message ?? 'The text cannot be read'))
    worker.postMessage(request)
  }).finally(() => worker.terminate())
}
