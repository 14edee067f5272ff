import { itemLines } from '../../formats/itemLines'
import { keepBlanks, withPlainBlanks } from '../../formats/keepBlanks'
import { restorePictures } from '../../ui/heldPictures'
import { restoreDiagramBlocks } from './embedFrames'
import { restoreMedia } from './mediaPlayers'

const BLOCKS = `p, div, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, pre, hr, table, thead, tbody,
  tfoot, tr, td, th, dl, dt, dd, figure, figcaption, details, summary, section, article`
const PARTS = 'li, thead, tbody, tfoot, tr, td, th, dt, dd, [data-type="character"]'

/** A word of a heading is no heading, but an item needs its list, and lines of code their block. */
function belongsIn(ancestor: Element, copy: Element): boolean {
  if (ancestor.closest('pre')) return copy.textContent.includes('\n')
  return !ancestor.matches(BLOCKS) || [...copy.children].some((child) => child.matches(PARTS))
}

/** As browsers mark it. */
const LINE_END = '<br class="Apple-interchange-newline">'

function cloneSelected(range: Range, viewer: Element): { copy: HTMLElement; lineEnd: string } {
  const copy = document.createElement('div')
  copy.append(range.cloneContents())
  const lineEnd = range.endOffset === 0 && dropLastLine(copy) ? LINE_END : ''
  const { commonAncestorContainer: common } = range
  let ancestor = common instanceof Element ? common : common.parentElement
  for (
    ;
    ancestor && ancestor !== viewer && viewer.contains(ancestor);
    ancestor = ancestor.parentElement
  ) {
    if (!belongsIn(ancestor, copy)) continue
    const shell = ancestor.cloneNode() as Element
    shell.append(...copy.childNodes)
    copy.append(shell)
  }
  return { copy, lineEnd }
}

/** A triple click selects up to the start of the next line, of which nothing is meant. */
function dropLastLine(copy: Element): boolean {
  let last = copy
  while (last.lastElementChild && last.lastElementChild === last.lastChild) {
    last = last.lastElementChild
  }
  const reached = last
  while (last !== copy && last.matches(BLOCKS) && !last.hasChildNodes()) {
    const parent = last.parentElement!
    last.remove()
    last = parent
  }
  return last !== reached
}

/** The formulas, diagrams and players are drawings here. What is pasted is what they were drawn from. */
function restoreSources(copy: HTMLElement): void {
  restoreDiagramBlocks(copy)
  restoreMedia(copy)
  restorePictures(copy)
  for (const gap of copy.querySelectorAll('wbr')) gap.remove()
  for (const formula of copy.querySelectorAll('[data-type$="-tex"]')) {
    formula.textContent = formula.querySelector('annotation')?.textContent ?? formula.textContent
  }
}

/** Line by line, as the editor copies. */
function linesOf(parent: Element): string[] {
  if (parent.matches('tr')) {
    return [[...parent.children].map((cell) => linesOf(cell).join(' ')).join('\t')]
  }
  const lines: string[] = []
  let words = ''
  let number = parent instanceof HTMLOListElement ? parent.start : undefined
  const endLine = () => {
    if (words.trim()) lines.push(...words.replace(/\n$/, '').split('\n'))
    words = ''
  }
  for (const child of parent.childNodes) {
    if (
      !(child instanceof HTMLElement) ||
      !(child.matches(BLOCKS) || child.querySelector(BLOCKS))
    ) {
      words += child.textContent
      continue
    }
    endLine()
    if (!child.matches('li')) {
      lines.push(...linesOf(child))
      continue
    }
    const isTask = child.dataset.type === 'taskItem'
    const checked = isTask ? child.dataset.checked === 'true' : undefined
    // The words of a task stand beside its box.
    const { firstChild } = (isTask && child.querySelector(':scope > div')) || child
    const isCut = firstChild instanceof Element && firstChild.matches('ul, ol')
    lines.push(...itemLines(linesOf(child), { number, checked, isCut }))
    if (number !== undefined) number++
  }
  endLine()
  return lines.length > 0 ? lines : ['']
}

function plainText(copy: Element): string {
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\n')
  let piece = copy
  // A piece of one item is no list.
  while (piece.childNodes.length === 1 && piece.firstElementChild?.matches('div, ul, ol, li')) {
    piece = piece.firstElementChild
  }
  return withPlainBlanks(linesOf(piece).join('\n'))
}

/** The tags and what stands above the text are no part of it. */
function selectedIn(viewer: Element): Range | undefined {
  const selection = getSelection()
  if (!selection || selection.isCollapsed) return undefined
  const range = selection.getRangeAt(0).cloneRange()
  if (!range.intersectsNode(viewer)) return undefined
  if (!viewer.contains(range.startContainer)) range.setStart(viewer, 0)
  if (!viewer.contains(range.endContainer)) range.setEnd(viewer, viewer.childNodes.length)
  return range
}

/** The browser would leave out the numbers and bullets of lists, and all that is drawn. */
export function copySelected(
  event: ClipboardEvent,
  viewer: Element | null,
  writeLines?: (html: string) => string,
): void {
  const range = viewer && selectedIn(viewer)
  if (!range || !event.clipboardData) return
  const { copy, lineEnd } = cloneSelected(range, viewer)
  restoreSources(copy)
  const lines = copy.querySelector(BLOCKS) && writeLines?.(copy.innerHTML)
  keepBlanks(copy)
  event.clipboardData.setData('text/html', copy.innerHTML + lineEnd)
  event.clipboardData.setData('text/plain', lines || plainText(copy))
  event.preventDefault()
}
