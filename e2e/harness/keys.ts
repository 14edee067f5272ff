import type { Locator } from '@playwright/test'

/** Presses Tab, or another key, until the focus is there. */
export async function walkTo(target: Locator, key = 'Tab'): Promise<void> {
  const page = target.page()
  const there = target.and(page.locator(':focus'))
  for (let step = 0; (await there.count()) === 0; step++) {
    if (step === 80) {
      const at = await page.evaluate(() => document.activeElement?.outerHTML.slice(0, 200))
      throw new Error(`${key} does not reach ${target}, and is at ${at}`)
    }
    // In a text that is being written, Tab writes.
    const isWriting = () => document.activeElement?.matches('iframe[data-writing]')
    if (await page.evaluate(isWriting)) await page.keyboard.press('F6')
    await page.keyboard.press(key)
  }
}

/** As someone does who is not sure that the first press was taken; `between` slows them down. */
export async function enterThrice(target: Locator, between = async () => {}): Promise<void> {
  await target.focus()
  // A dialog that has just opened looks in the next frame whether the focus is still in it.
  await target.evaluate(() => new Promise(requestAnimationFrame))
  for (let press = 0; press < 3; press++) {
    await target.page().keyboard.press('Enter')
    await between()
  }
}
