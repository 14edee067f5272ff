/*
 * Gives tests of the word page a frame with its text already loaded, and helpers that act on the
 * editing surface `.text2`. `openWord` comes first; the frame it returns is what the other helpers
 * take. Drops and selections run inside the page, so their arguments are sent along with the
 * function and cannot be captured from the test.
 */
import type { TiptapEditorHTMLElement } from '@tiptap/core'
import type { WordFrameCommands } from '@shared/frames/word'
import { test as base } from './fixture'
import { type FramePage, pasteInto } from './framePage'

export interface WordTestCommands extends WordFrameCommands {
  testText(name: string): Promise<void>
  testIO(format: string): Promise<void>
}

export type WordFrame = FramePage<WordTestCommands>
type Format = 'html' | 'md'

/** The document as a host would store it. */
export async function stored(frame: WordFrame, format: Format = 'html'): Promise<string> {
  // The saved text is not taken from this call's result but from the `data` of the last `content`
  // entry, so the order of the two lines matters.
  await frame.call('content', 'save', format)
  return (await frame.last<{ data: string }>('content'))!.data
}

export const test = base.extend<{
  /** The word page with that text loaded and the caret at its end. */
  openWord(text?: string, format?: Format): Promise<WordFrame>
}>({
  openWord: ({ openFrame }, use) =>
    use(async (text = '', format = 'html') => {
      const frame = await openFrame<WordTestCommands>(`word/index.html?formatType=${format}`)
      await frame.call('setupText', text, format)
      // Comes after `setupText`, since the end meant here is that of the loaded text.
      await frame.call('requestFocusAt', 'end')
      return frame
    }),
})

export { expect } from './fixture'

export const p = (html: string) => `<p dir="auto">${html}</p>`

export const paste = ({ page }: WordFrame, copied: Record<string, string>) =>
  pasteInto(page.locator('.text2'), copied)

export const pasteHtml = (frame: WordFrame, html: string) => paste(frame, { 'text/html': html })

/** Drops what another program gives, at a place on the page. */
export const dropHtml = ({ page }: WordFrame, html: string, clientX: number, clientY: number) =>
  page.locator('.text2').evaluate(
    (surface, { html, ...place }) => {
      // A `DataTransfer` cannot be sent from the test, so it is built in the page from the plain
      // string.
      const dataTransfer = new DataTransfer()
      dataTransfer.setData('text/html', html)
      surface.dispatchEvent(new DragEvent('drop', { ...place, dataTransfer }))
    },
    { html, clientX, clientY },
  )

/** Selects the first occurrence of a text, or puts the caret at its end. */
export async function select(frame: WordFrame, text: string, { collapse = false } = {}) {
  await frame.page.locator('.text2').evaluate(
    (surface, { text, collapse }) => {
      const { editor } = surface as TiptapEditorHTMLElement
      let from = -1
      editor!.state.doc.descendants((node, position) => {
        // For "world" in a single paragraph "Hello world", the text node is at position 1 and the
        // index is 6, so `from` is 7 and `to` 12; collapsed, both are 12. The check for `from < 0`
        // keeps the first match. A text that formatting splits over several nodes is not found and
        // ends in the error below.
        if (from < 0 && node.text?.includes(text)) from = position + node.text.indexOf(text)
      })
      if (from < 0) throw new Error(`"${text}" is not in the document`)
      const to = from + text.length
      editor!.commands.setTextSelection({ from: collapse ? to : from, to })
    },
    { text, collapse },
  )
}

export const caretAfter = (frame: WordFrame, text: string) =>
  select(frame, text, { collapse: true })
