import type { Locator } from '@playwright/test'

/** Presses Tab, or another key, until the focus is there. */
export async function walkTo(target: Locator, key = 'Tab'): Promise<void> {
  const there = target.and(target.page().locator(':focus'))
  for (let step = 0; (await there.count()) === 0; step++) {
    if (step === 80) throw new Error(`${key} does not reach ${target}`)
    await target.page().keyboard.press(key)
  }
}

const isAtRest = () =>
  document.getAnimations().every(({ effect, playState }) => {
    const isEndless = effect?.getComputedTiming().iterations === Infinity
    return isEndless || playState !== 'running'
  })

/** "quickly" as fast as keys come; "slowly" each on a window that has come to rest. */
export type Pace = 'quickly' | 'slowly'

/** As someone does who is not sure that the first press was taken. */
export async function enterThrice(target: Locator, pace: Pace): Promise<void> {
  const page = target.page()
  await target.focus()
  for (let press = 0; press < 3; press++) {
    await page.keyboard.press('Enter')
    if (pace === 'slowly') await page.waitForFunction(isAtRest)
  }
}
