/*
 * Answers a message with its converted HTML; `reportError` turns a rejection into the worker's
 * error event.
 */
import type { HtmlRequest } from './convertLongHtml'
import { convert } from '../../formats/html/htmlToEditorHtml'

onmessage = ({ data: { html, mode } }: MessageEvent<HtmlRequest>) => {
  convert(html, mode).then((reply) => postMessage(reply), reportError)
}
