import type { WordFrameCommands } from '@shared/frames/word'
import { test as base } from './fixture'
import type { FramePage } from './framePage'

export interface WordTestCommands extends WordFrameCommands {
  testText(name: string): Promise<void>
  testIO(format: string): Promise<void>
  undoTestIO(): void
}

export type WordFrame = FramePage<WordTestCommands>
type Format = 'html' | 'md'

/** Takes the focus, which the editor does only with the next frame. */
export async function focusAt(frame: WordFrame, position: 'start' | 'end' | number) {
  await frame.call('requestFocusAt', position)
  await frame.page.evaluate(() => new Promise(requestAnimationFrame))
}

/** The document as a host would store it. */
export async function stored(frame: WordFrame, format: Format = 'html'): Promise<string> {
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
      await focusAt(frame, 'end')
      return frame
    }),
})

export { expect } from './fixture'
