import { startEntry } from '../editor/entryEditor'
import { expect, test } from '../harness'
import { canOpenDisplay, openDisplay } from '../harness/display'

test("the browser's own keys take nothing from the text", async ({ launch }) => {
  test.skip(!canOpenDisplay(), 'Real keys need Xvfb and xdotool')
  const display = await openDisplay()
  try {
    const app = await launch({ env: { DISPLAY: display.name, RIDEVA_HEADLESS: '0' } })
    const window = await display.findWindow('Rideva')
    const { text } = await startEntry(app)

    let written = ''
    for (const keys of ['F1', 'F3', 'F7', 'ctrl+g']) {
      await display.press(window, keys)
      await display.press(window, 'z')
      written += 'z'
      await expect(text, keys).toHaveText(written)
    }
  } finally {
    display.close()
  }
})
