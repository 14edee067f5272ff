import type { ScreenplayFrameCommands } from '@shared/frames/screenplay'
import { expect, test as base } from '../frames/fixture'
import type { FramePage } from '../frames/framePage'

class ScreenplayPage {
  constructor(readonly frame: FramePage<ScreenplayFrameCommands>) {}

  get surface() {
    return this.frame.page.locator('.fountain.editor')
  }

  /** Loads Fountain text and leaves the caret at its end. */
  async load(text: string): Promise<void> {
    await this.frame.call('setupText', text, 'fountain')
    await this.focus('end')
  }

  async focus(position: 'end' | number): Promise<void> {
    await this.frame.call('requestFocusAt', position)
    await expect(this.surface).toBeFocused()
  }

  /** Types text; a name in braces, such as {Backspace}, is a key. */
  async type(text: string): Promise<void> {
    const { keyboard } = this.frame.page
    for (const [index, piece] of text.split(/[{}]/).entries()) {
      await (index % 2 ? keyboard.press(piece) : keyboard.type(piece))
    }
  }

  /** The Fountain text, without the empty lines that the editor keeps at the end. */
  async saved(): Promise<string> {
    await this.frame.call('content', 'save', 'fountain')
    return (await this.frame.last<{ data: string }>('content'))!.data.replace(/\n+$/, '')
  }
}

export const test = base.extend<{ editor: ScreenplayPage }>({
  async editor({ openFrame }, use) {
    const address = 'screenplay/index.html?formatType=fountain'
    await use(new ScreenplayPage(await openFrame<ScreenplayFrameCommands>(address)))
  },
})

export { expect }
