import { expect, type Locator, type Page } from '@playwright/test'
import type { Wording } from './wording'

export interface Tour {
  page: Page
  named: Wording
  /** Called with each screen once it is shown. */
  stop: (name: string) => Promise<void>
}

const overlays = (page: Page) => page.locator('.v-overlay--active:is(.v-dialog, .v-menu)')

/** A button of the dialog or menu that lies on top. */
export function control({ page, named }: Tour, ...texts: string[]): Locator {
  return overlays(page)
    .last()
    .getByRole('button', { name: named(...texts) })
    .first()
}

export async function closeTopmost(tour: Tour): Promise<void> {
  const { page } = tour
  const before = await overlays(page).count()
  const close = control(tour, 'Close', 'Cancel')
  if ((await close.count()) > 0) await close.click()
  else await page.keyboard.press('Escape')
  await expect(overlays(page)).toHaveCount(before - 1)
}

/** Stops at the dialog or menu that a control opens. */
export async function enter(tour: Tour, name: string, opener: Locator): Promise<void> {
  const { page, stop } = tour
  const before = await overlays(page).count()
  await opener.click()
  await expect(overlays(page)).toHaveCount(before + 1)
  await stop(name)
}

export async function lookInto(tour: Tour, name: string, opener: Locator): Promise<void> {
  await enter(tour, name, opener)
  await closeTopmost(tour)
}
