/*
 * Parses the page list from its JSON text and posts back what `readPages` makes of it.
 */
import type { PagesRequest } from './readLongPages'
import { readPages } from './readPages'

onmessage = ({ data: { pages, mode } }: MessageEvent<PagesRequest>) => {
  readPages(JSON.parse(pages), mode).then((reply) => postMessage(reply), reportError)
}
