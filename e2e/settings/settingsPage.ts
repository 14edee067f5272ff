/*
 * Finds and works controls by the names a user sees, so that the tests need not know the markup of
 * the settings.
 */
import type { Page } from '@playwright/test'

/**
 * Exact, because a name otherwise matches as part of a longer one.
 */
export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

export async function openSettings(page: Page, tab = 'General'): Promise<void> {
  await page.getByRole('navigation').getByText('Settings', { exact: true }).click()
  await page.getByRole('tab', { name: tab }).click()
}

export async function choose(page: Page, label: string, option: string): Promise<void> {
  await page.locator('.v-select', { hasText: label }).locator('.v-field').click()
  await page.getByRole('option', { name: option, exact: true }).click()
}
