/*
 * Steps through the account and cloud screens that several tests share. They find things by role
 * and visible name, as a user would, so a changed label breaks them here. Opening the sync view
 * comes first in adding a service and in syncing, and creating a drive builds on adding a service.
 */
import { expect, type Page } from '@playwright/test'
import { fillForm } from '../harness/fillForm'

/**
 * `exact` matters for strings only; a pattern matches as it is written. The last match is taken,
 * so with equal names the button later in the document wins.
 */
export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last()

/**
 * Finds something only while the journal of this name is the selected one, so it also serves as a
 * check of the selection.
 */
export const selectedJournal = (page: Page, name: string) =>
  page.getByRole('banner').getByRole('button', { name, exact: true })

export async function openSyncView(page: Page) {
  await page.getByRole('navigation').getByText('Cloud Services').click()
  return page.getByRole('dialog', { name: 'Cloud Services' })
}

export async function addCloud(page: Page, kind: string): Promise<void> {
  const view = await openSyncView(page)
  await view.getByRole('button', { name: 'Add Cloud Service' }).click()
  // The button's name may go on after the kind. The kind becomes part of a pattern, so characters
  // with a meaning there would need escaping.
  await button(page, new RegExp(`^${kind}`)).click()
}

export async function createDrive(page: Page, name: string, passphrase?: string): Promise<void> {
  await addCloud(page, 'Rideva Sync Drive')
  const dialog = page.getByRole('dialog', { name: 'Create a Rideva Sync Drive' })
  await dialog.getByLabel('Display Name').fill(name)
  // An empty passphrase counts as none and creates the drive without encryption.
  if (passphrase) {
    await dialog.getByLabel('End-to-end encryption').check()
    await fillForm(
      [dialog.getByLabel('Display Name'), name],
      [dialog.getByLabel('Passphrase', { exact: true }), passphrase],
      [dialog.getByLabel('Confirm Passphrase'), passphrase],
    )
    await dialog.getByLabel('I agree').check()
  }
  await button(page, 'Create').click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })
}

/** Runs a sync of its own, after any that is under way, and waits for its end. */
export async function syncAll(page: Page): Promise<void> {
  const view = await openSyncView(page)
  const start = view.getByRole('button', { name: 'Sync All' })
  await start.click()
  // The button's return marks the end of the run, which may take up to a minute.
  await expect(start).toBeVisible({ timeout: 60_000 })
  // Makes a failed sync fail the test here, not at some later step that misses its data.
  await expect(view.getByText('Error Code')).toHaveCount(0)
  // The dialog would otherwise cover what the caller clicks next.
  await view.getByRole('button', { name: 'Close' }).click()
  await expect(view).toBeHidden()
}

export async function openAccountTab(page: Page): Promise<void> {
  await page.getByRole('navigation').getByText('Settings').click()
  await page.getByRole('tab', { name: 'Account' }).click()
}
