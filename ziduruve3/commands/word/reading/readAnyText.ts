import { askWorker } from '../../../bridge/askWorker'
import { readText, type ReadText, type TextRequest } from './readText'

/** Where a converter stops: a diary of 100 KB has some hundred such places. */
const MARK = /[\n<&*_~`$#|[]/
/** So many take as long as a worker takes to start, and three times as many hold up the window. */
const MANY_MARKS = 10_000

/** `readText`, for a text of hardly anything but marks in a worker. */
export async function readAnyText(request: TextRequest): Promise<ReadText> {
  // A new entry need not wait for a converter.
  if (!request.text) return { html: '' }
  if (request.text.split(MARK, MANY_MARKS).length < MANY_MARKS) return readText(request)
  const worker = new Worker(new URL('./text.worker.ts', import.meta.url), { type: 'module' })
  return askWorker(worker, request)
}
