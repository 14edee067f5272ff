/*
 * Presses real keys on a display of its own and counts the developer tools that open. The display
 * comes before the launch, which needs its name in the environment, and is closed however the test
 * ends.
 */
import { expect, test } from '../harness'
import { canOpenDisplay, openDisplay } from '../harness/display'

test("the browser's keys open no developer tools, and the provider's letter does", async ({
  launch,
}) => {
  test.skip(!canOpenDisplay(), 'Real keys need Xvfb and xdotool')
  const display = await openDisplay()
  try {
    const env = { DISPLAY: display.name, RIDEVA_HEADLESS: '0', RIDEVA_DEV_TOOLS_KEY: 'y' }
    const { page } = await launch({ env })
    const browser = await page.context().browser()!.newBrowserCDPSession()
    const openTools = async () => {
      const { targetInfos } = await browser.send('Target.getTargets')
      return targetInfos.filter(({ url }) => url.startsWith('devtools:')).length
    }

    const window = await display.findWindow('Rideva')
    const typed = await page.evaluateHandle(() => {
      const keys: string[] = []
      addEventListener('keydown', ({ key }) => keys.push(key))
      return keys
    })

    for (const keys of ['F12', 'ctrl+shift+i', 'ctrl+shift+j', 'ctrl+shift+c']) {
      await display.press(window, keys)
      // Emptied after the shortcut, so that a z found below was typed later and the shortcut has
      // been handled by then. Without that, a count of 0 could merely be early.
      await typed.evaluate((earlier) => earlier.splice(0))
      // The next key arrives only once the browser has dealt with the one before. A new window may miss some.
      const typeOn = async () => {
        await display.press(window, 'z')
        return typed.jsonValue()
      }
      await expect.poll(typeOn).toContain('z')
      await expect.poll(openTools, keys).toBe(0)
    }

    await display.press(window, 'ctrl+shift+y')
    await expect.poll(openTools).toBe(1)
    // The same keys close the tools again.
    await display.press(window, 'ctrl+shift+y')
    await expect.poll(openTools).toBe(0)
  } finally {
    display.close()
  }
})
