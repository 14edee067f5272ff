import { expect, type Locator, type Page } from '@playwright/test'
import { signIn } from '../accounts/signedIn'
import { openSettings } from '../settings/settingsPage'
import type { StandIns } from '../standins'
import type { User } from '../standins/users'

export const DEFAULT_ERROR = "There's an error."

export const settings = (page: Page) => page.getByRole('dialog', { name: 'Settings' })

export const button = (within: Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true })

/** An item of the data tab, by the beginning of its text. */
export const item = (page: Page, title: string) => button(settings(page), new RegExp(`^${title}`))

export function userWithDrive(standIns: StandIns) {
  const user = standIns.users.add({ displayName: 'Ada Writer' })
  return { user, drive: standIns.sync.addDrive(user) }
}

export async function openDataTab(page: Page, user: User): Promise<void> {
  await signIn(page, user)
  await openSettings(page, 'Data')
  // The items move when the drive's profile has come.
  await expect(item(page, 'Import')).toBeVisible()
  await expect(settings(page).locator('.v-progress-circular')).toHaveCount(0)
}

export async function openDialog(page: Page, title: string, name = title): Promise<Locator> {
  await item(page, title).click()
  return page.getByRole('dialog', { name })
}

export async function closeDialog(dialog: Locator, label = 'Close'): Promise<void> {
  await button(dialog, label).click()
  await expect(dialog).toBeHidden()
}

/** Also waits for the message to go, so that the next one cannot be mistaken for it. */
export async function expectSnackbar(page: Page, text = DEFAULT_ERROR): Promise<void> {
  const snackbar = page.locator('.snackbarView.visible')
  await expect(snackbar).toHaveText(text)
  await expect(snackbar).toHaveCount(0)
}

/** A list that could not be read says so, shows no progress ring, and is read on a second try. */
export async function retryFailedRead(dialog: Locator): Promise<void> {
  await expect(dialog.getByRole('alert').filter({ hasText: DEFAULT_ERROR })).toBeVisible()
  await expect(dialog.getByRole('progressbar')).toHaveCount(0)
  await button(dialog, 'Try Again').click()
}

export const bodies = (standIns: StandIns, path: string) =>
  standIns.server.received(path).map((request) => request.json())

export const clipboard = (page: Page) => page.evaluate(() => navigator.clipboard.readText())
