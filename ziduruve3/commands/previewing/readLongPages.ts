import { askWorker } from '../../bridge/askWorker'
import type { ConversionMode } from '../../formats/conversion'
import type { readPages } from './readPages'

export interface PagesRequest {
  /** The JSON text of a list of `PreviewPage`. */
  pages: string
  mode: ConversionMode
}
type PagesReply = Awaited<ReturnType<typeof readPages>>

/** `readPages` in a worker: a year of entries takes seconds, during which the window would not answer. */
export function readLongPages(request: PagesRequest): Promise<PagesReply> {
  const worker = new Worker(new URL('./pages.worker.ts', import.meta.url), { type: 'module' })
  return askWorker(worker, request)
}
