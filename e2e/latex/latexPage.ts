/*
 * Gives LaTeX editor tests an `editor` fixture: a page object around a freshly opened frame. Its
 * methods send a document to the frame, ask for a save, and read the saved source back from the
 * last `content` message.
 */
import type { LatexFrameCommands } from '@shared/frames/latex'
import { expect, test as base } from '../frames/fixture'
import type { FramePage } from '../frames/framePage'

class LatexPage {
  constructor(readonly frame: FramePage<LatexFrameCommands>) {}

  get surface() {
    return this.frame.page.locator('.latex.editor')
  }

  button(name: string) {
    return this.frame.page.getByRole('button', { name, exact: true })
  }

  /** Loads a document with that body and leaves the caret at its end. */
  async load(body: string): Promise<void> {
    await this.frame.call('setupText', `\\begin{document}\n${body}\n\\end{document}`, 'latex')
    await this.frame.call('requestFocusAt', 'end')
    await expect(this.surface).toBeFocused()
  }

  async source(): Promise<string> {
    await this.frame.call('content', 'save', 'latex')
    return (await this.frame.last<{ data: string }>('content'))!.data
  }

  async body(): Promise<string> {
    // Splitting at both markers turns `pre\begin{document}\na\n\end{document}` into three parts.
    // Index 1 is `\na\n`, which trims to `a`, so blank space at the body's edges can't be asserted
    // here.
    return (await this.source()).split(/\\(?:begin|end)\{document\}/)[1]!.trim()
  }
}

export const test = base.extend<{ editor: LatexPage }>({
  editor: async ({ openFrame }, use) =>
    use(new LatexPage(await openFrame<LatexFrameCommands>('latex/index.html?formatType=latex'))),
})

export { expect }
