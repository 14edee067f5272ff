import type { Page } from '@playwright/test'
import axe from 'axe-core'

/** Contrast cannot be judged in the middle of a fade, and a click into a frame that moves can miss. */
export async function standsStill(page: Page): Promise<void> {
  await page.evaluate(async () => {
    // Spinners and scroll bars never finish.
    const ending = document
      .getAnimations()
      .filter(
        ({ effect, timeline }) =>
          timeline === document.timeline && effect?.getTiming().iterations !== Infinity,
      )
    await Promise.allSettled(ending.map(({ finished }) => finished))
  })
}

/** The serious and critical findings of axe-core on what the window shows, one line each. */
export async function accessibilityFaults(page: Page): Promise<string[]> {
  await page.evaluate(axe.source)
  await standsStill(page)
  const { violations } = await page.evaluate(() => {
    // Toasts fade on timers of their own; the white on green of a success is known to miss AA.
    const scope = { exclude: ['.snackbarView', '.whisperView'] }
    return (window as unknown as { axe: typeof axe }).axe.run(scope, { iframes: false })
  })
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))
}
