import type { Page } from '@playwright/test'
import type { TiptapEditorHTMLElement } from '@tiptap/core'

/** Runs in the page. The clock stops after the editor's and the page's work and a full layout. */
function startRecording(surface: TiptapEditorHTMLElement) {
  const editor = surface.editor!
  const latencies: number[] = []
  let pressed = 0
  addEventListener('keydown', () => (pressed = performance.now()), true)
  editor.on('update', async () => {
    // What the page derives from the new state runs in the microtasks that follow.
    for (let turn = 0; turn < 10; turn++) await Promise.resolve()
    surface.getBoundingClientRect()
    latencies.push(performance.now() - pressed)
  })
  editor.commands.focus(Math.floor(editor.state.doc.content.size / 2) + 40)
  return latencies
}

/** The caret is in the middle of the page's text. Answers the 95th percentile from key to layout. */
export async function typist(
  page: Page,
  typed = 'and so the day went on much as the one before it had '.repeat(3),
): Promise<() => Promise<number>> {
  const recording = await page.locator('.tiptap').evaluateHandle(startRecording)
  await page.locator('.tiptap:focus').waitFor()
  return async () => {
    await page.bringToFront()
    await page.keyboard.type(typed, { delay: 10 })
    const latencies = await recording.evaluate((all) => all.splice(0))
    if (latencies.length !== typed.length) throw new Error('Not every key made one edit')
    return latencies.sort((a, b) => a - b)[Math.floor(latencies.length * 0.95)]!
  }
}
