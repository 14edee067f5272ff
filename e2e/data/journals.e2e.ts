import { FUNCTIONS_PATHS, SYNC_PATHS } from '@window/accounts/clients/paths'
import type { Page } from '@playwright/test'
import { signIn, signInWithDrive } from '../accounts/signedIn'
import { writeEntry } from '../editor/entryEditor'
import { accessibilityFaults } from '../harness/accessibility'
import { button, openSettings } from '../settings/settingsPage'
import { expect, test } from '../standins'
import { openItem, watchNotices } from './dataTab'

const settings = (page: Page) => page.getByRole('dialog', { name: 'Settings' })
/**
 * A name given as a string matches any part of the button's name, whatever its case, so 'Move'
 * also finds 'Move to Cloud'.
 */
const listed = (page: Page, name: string) => settings(page).getByRole('button', { name })

/**
 * The keys go to whatever has the focus, so the wait for the text box has to come before the
 * typing. The last wait proves just that the dialog closed: a refused rename gets this far too.
 */
async function rename(page: Page, name: string) {
  const dialog = await openItem(page, 'Rename')
  await expect(dialog.getByRole('textbox')).toBeFocused()
  await page.keyboard.type(name)
  await page.keyboard.press('Enter')
  await expect(dialog).toBeHidden()
}

test('alone, the local journal is the default and has nowhere to move', async ({ page }) => {
  await openSettings(page, 'Data')
  await expect(button(page, 'Export to ZIP')).toBeEnabled()
  await expect(listed(page, 'Move')).toBeDisabled()
  await expect(listed(page, 'Default')).toBeDisabled()
  expect(await accessibilityFaults(page)).toEqual([])
})

test('after a move to a cloud, the tab manages the journal that holds the entries', async ({
  app,
  page,
  standIns,
}) => {
  await writeEntry(app, 'Before the cloud')
  await signInWithDrive(app, standIns)
  await openSettings(page, 'Data')
  await expect(listed(page, 'Rename')).toBeHidden()
  await listed(page, 'Move to Cloud').click()
  await page.getByRole('radio', { name: 'My Journal' }).click()
  await button(page, 'Move').click()
  await expect(listed(page, 'Rename')).toBeVisible()
  // One element within the settings has to hold the focus after the move; a count of zero would
  // mean that it was lost to the page behind.
  await expect(settings(page).locator(':focus')).toHaveCount(1)
})

test('Tab leads to the journal whose settings follow, not to the first one', async ({
  page,
  standIns,
}) => {
  const user = standIns.users.add()
  for (const name of ['First', 'Second']) standIns.sync.addDrive(user, name)
  await signIn(page, user)
  await openSettings(page, 'Data')
  for (const name of ['First', 'Second']) {
    await listed(page, name).click()
    // Starting from Reload makes the next stop telling: with Second chosen, one Tab has to land on
    // Second and pass over First.
    await button(page, 'Reload').focus()
    await page.keyboard.press('Tab')
    await expect(listed(page, name)).toBeFocused()
    await page.keyboard.press('Tab')
    await expect(listed(page, 'Rename')).toBeFocused()
    await page.keyboard.press('Shift+Tab')
    await expect(listed(page, name)).toBeFocused()
  }
})

test('a sync drive is renamed, made primary and paused', async ({ app, page, standIns }) => {
  const { drive } = await signInWithDrive(app, standIns)
  drive.primary = false
  await openSettings(page, 'Data')
  await expect(listed(page, 'Primary')).toBeVisible()
  await rename(page, 'Travels')
  await expect(listed(page, 'Travels')).toBeVisible()

  await listed(page, 'Primary').click()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(settings(page).getByText('Primary', { exact: true })).toBeVisible()
  await expect(listed(page, 'Primary')).toBeHidden()

  await listed(page, 'Pause Sync').click()
  await expect(listed(page, 'Resume Sync')).toBeVisible()
})

test('a refused rename of a self-hosted drive is an error', async ({ page, standIns }) => {
  const notices = await watchNotices(page)
  const user = standIns.users.add()
  standIns.functions.linkSelfHosted(user, standIns.selfHosted.addDrive().access)
  await signIn(page, user)
  standIns.faults.refuse(FUNCTIONS_PATHS.updateSelfHosted, 'invalid_token', { code: 200 })
  await rename(page, 'Attic')
  await notices.expectShown("There's an error.")
  await expect(listed(page, 'Home server')).toBeVisible()
})

test('a late reply does not land on the journal chosen since', async ({ page, standIns }) => {
  const user = standIns.users.add()
  standIns.sync.addDrive(user, 'First')
  standIns.sync.addDrive(user, 'Second')
  await signIn(page, user)
  await openSettings(page, 'Data')
  const primary = settings(page).getByText('Primary', { exact: true })
  const quota = settings(page).getByText('∞').first()
  await listed(page, 'Second').click()
  await expect(quota).toBeVisible()

  const first = standIns.faults.stall(SYNC_PATHS.getDrive)
  await listed(page, 'First').click()
  // The request for First must have arrived before Second is chosen, or there would be no held
  // reply to come late.
  await first.reached
  await listed(page, 'Second').click()
  await expect(quota).toBeVisible()
  // The wait is set up before the release, because a reply that came earlier would go unseen. Once
  // its body has finished, First's data has arrived while Second is chosen.
  const lateReply = page.waitForResponse((reply) => reply.url().endsWith(SYNC_PATHS.getDrive))
  first.release()
  await (await lateReply).finished()
  await expect(primary).toBeHidden()

  // First is the primary journal, so the label tells the two apart.
  await listed(page, 'First').click()
  await expect(primary).toBeVisible()
})
