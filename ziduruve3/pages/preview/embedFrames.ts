import { randomId } from '../../ui/diagrams/useDrawing'
import type { OpenInternalLink } from '../../ui/followLink'
import { isEmbedType, type EmbedReport, type EmbedRequest } from '../embed/protocol'

/** Each is a page of its own. The blocks after them show their code. */
const MOST_FRAMES = 300

const requests = new WeakMap<Element, EmbedRequest>()
const blocks = new WeakMap<Element, Element>()

/** Puts a frame of the embed page in the place of each code block that asks to be drawn. */
export function replaceDiagramBlocks(viewer: HTMLElement, isDark: boolean): void {
  let count = 0
  for (const block of viewer.querySelectorAll('pre')) {
    const code = block.querySelector('code')
    const meta = block.getAttribute('meta') ?? block.dataset.meta ?? code?.dataset.meta ?? ''
    const type = /renderAs\W?=\W?(\w+)/.exec(meta)?.[1]
    if (!code || !isEmbedType(type) || ++count > MOST_FRAMES) continue
    const frame = document.createElement('iframe')
    frame.id = randomId('embed_')
    frame.className = 'embed border'
    frame.title = type
    frame.loading = 'lazy'
    frame.src = new URL(`../embed/index.html?frameId=${frame.id}`, location.href).href
    requests.set(frame, { type, val: code.textContent, isDark })
    blocks.set(frame, block)
    block.replaceWith(frame)
  }
}

/** Puts the code blocks back into a copy of the text. */
export function restoreDiagramBlocks(copy: HTMLElement): void {
  for (const frame of copy.querySelectorAll('iframe.embed')) {
    const block = blocks.get(document.getElementById(frame.id) ?? frame)
    if (block) frame.replaceWith(block.cloneNode(true))
  }
}

/** Answers the frames made above, and nobody else. */
export function relayEmbedReport(
  event: MessageEvent<EmbedReport | null>,
  openInternal: OpenInternalLink,
): void {
  const report = event.data
  if (event.origin !== location.origin || !report?.frameId) return
  const frame = document.getElementById(report.frameId)
  if (!(frame instanceof HTMLIFrameElement) || event.source !== frame.contentWindow) return
  const request = requests.get(frame)
  if (!request) return
  if ('ready' in report) {
    frame.contentWindow?.postMessage(request, location.origin)
  } else if ('open' in report) {
    openInternal(report.open)
  } else if (report.resize && report.width && report.height) {
    frame.style.cssText = `width: ${report.width}px !important; height: ${report.height}px !important;`
  }
}
