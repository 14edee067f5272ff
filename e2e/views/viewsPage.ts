/*
 * Locators and clicks shared by the tests of the views; `viewerText` looks inside the `#preview`
 * frame.
 */
import type { Page } from '@playwright/test'

export const items = (page: Page) => page.getByRole('option')
export const item = (page: Page, text: string) => items(page).filter({ hasText: text })
export const viewer = (page: Page) => page.getByRole('article')
export const viewerText = (page: Page) => page.frameLocator('#preview').locator('body')

export function openView(page: Page, name: string): Promise<void> {
  return page.getByRole('link', { name, exact: true }).click()
}

/**
 * An entry must be open, because the menu belongs to the viewer. The item exists only once that
 * menu is open.
 */
export async function chooseAction(page: Page, name: string): Promise<void> {
  await viewer(page).getByRole('button', { name: 'View more' }).click()
  await page.getByRole('menuitem', { name }).click()
}
