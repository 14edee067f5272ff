import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Locator, Page } from '@playwright/test'
import { verifyDrivePassphrase } from '@window/accounts/keys/driveKeys'
import { signIn, signInWithDrive, unlock } from '../accounts/signedIn'
import { writeEntry } from '../editor/entryEditor'
import { accessibilityFaults } from '../harness/accessibility'
import { fillForm } from '../harness/fillForm'
import { openSettings } from '../settings/settingsPage'
import { expect, test } from '../standins'
import type { Received } from '../standins/frame/exchange'
import { opensslKeys, PASSPHRASE } from '../sync/opensslKeys'
import { bodies, button, expectSnackbar, item, openDataTab, openDialog } from './journalMenu'
import { retryFailedRead, settings, userWithDrive } from './journalMenu'

// Each message is waited out before the next is provoked.
test.slow()

const ENCRYPTION = 'End-to-end encryption'

async function pressAndReload(page: Page, pressed: Locator): Promise<void> {
  // The wait is registered before the click; the other way round, a quick reload could be over
  // before anyone listens.
  await Promise.all([page.waitForEvent('load', { timeout: 100_000 }), pressed.click()])
}

async function enterPassphrase(dialog: Locator, passphrase: string): Promise<void> {
  // The anchored pattern fits both `Passphrase` and `New Passphrase`, but neither the confirmation
  // field nor `Old Passphrase`.
  await fillForm(
    [dialog.getByLabel(/^(New )?Passphrase$/), passphrase],
    [dialog.getByLabel('Confirm Passphrase'), passphrase],
  )
  await dialog.getByLabel('I agree').check()
}

for (const source of ['sync', 'self'] as const) {
  test(`the tags of a ${source} drive are renamed and deleted`, async ({ page, standIns }) => {
    const user = standIns.users.add()
    const home = standIns.selfHosted.addDrive()
    if (source === 'self') standIns.functions.linkSelfHosted(user, home.access)
    const drive = source === 'self' ? home.drive : standIns.sync.addDrive(user)
    drive.add({ tags: ['home', 'garden', 'travel'] })
    // Three tags at two per page leave `travel` for the second page, which is what makes `Load
    // more` appear.
    drive.pageSize = 2
    await openDataTab(page, user)
    // Each kind of call fails the first time, so below every action is done twice: once for the
    // error message, once for its effect.
    for (const call of ['list', 'rename', 'del']) standIns.faults.fail(new RegExp(`tags/${call}`))
    const dialog = await openDialog(page, 'Tags')
    await retryFailedRead(dialog)
    await button(dialog, 'Load more').click()
    const tags = dialog.getByRole('listitem')
    await expect(tags).toHaveText([/1\s*home/, /garden/, /travel/])

    const field = dialog.getByRole('textbox')
    await button(dialog, 'Rename garden').click()
    await field.fill('home')
    expect(await accessibilityFaults(page)).toEqual([])
    await field.press('Enter')
    await expectSnackbar(page)
    // The repeated request gets through to the drive, which turns it down because `home` is taken.
    await field.press('Enter')
    await expectSnackbar(page, 'Tag name is already in use.')
    await button(dialog, 'Rename travel').click()
    await dialog.getByRole('heading').click()
    await expect(field).toHaveCount(0)
    await button(dialog, 'Rename travel').click()
    await field.press('Escape')
    await expect(field).toHaveCount(0)

    // The second click of the pair must not disturb the field just opened. Typing has to replace
    // the old name, as the drive is later expected to hold `office` and not a mixture.
    await button(dialog, 'Rename garden').dblclick()
    await page.keyboard.type('office')
    await button(dialog, 'Save').click()
    await button(dialog, 'Remove home').click()
    await expectSnackbar(page)
    // Counted before the deletion, so the poll at the end can tell a new fetch of changes from
    // earlier ones.
    const syncs = standIns.server.received('tags/changes').length
    await button(dialog, 'Remove home').click()
    await expect(tags).toHaveText([/office/, /travel/])
    expect(
      drive.tags
        .all()
        .map(({ name }) => name)
        .sort(),
    ).toEqual(['office', 'travel'])
    await expect.poll(() => standIns.server.received('tags/changes').length).toBeGreaterThan(syncs)
  })
}

test('a self-hosted drive is relinked with a new token', async ({ page, standIns }) => {
  const user = standIns.users.add()
  const { access } = standIns.selfHosted.addDrive()
  const { linkedAccountId } = standIns.functions.linkSelfHosted(user, access)
  await openDataTab(page, user)
  const dialog = await openDialog(page, 'API Token', 'Self-Hosted Sync Drive')
  const token = dialog.getByLabel('API Token')
  await expect(token).toHaveValue(access.apiToken)
  await token.clear()
  await expect(button(dialog, 'Submit')).toBeDisabled()

  // The refusal holds for one request. The same token is then accepted, which is why two equal
  // bodies are expected below.
  standIns.faults.refuse('/self/update', 'invalid_token')
  await token.fill('renewed')
  await button(dialog, 'Submit').click()
  await expect(dialog).toContainText('Invalid Server.')
  await button(dialog, 'Submit').click()
  await expect(dialog).toBeHidden()
  const update = { linkedAccountId, newApiToken: 'renewed', newDisplayName: null }
  expect(bodies(standIns, '/self/update')).toEqual([update, update])
})

test('a drive is deleted only on confirmation', async ({ page, standIns }) => {
  await openDataTab(page, userWithDrive(standIns).user)
  standIns.faults.fail('/accounts/delete')
  const dialog = await openDialog(page, 'Delete Drive', 'Delete forever?')
  await expect(dialog).toContainText('My Journal')
  await expect(dialog).toContainText('Your Sync Drive is about to be permanently deleted.')
  await button(dialog, 'Cancel').click()
  await expect(dialog).toBeHidden()
  expect(bodies(standIns, '/accounts/delete')).toEqual([])

  // After the cancelled attempt comes a failed one, and the dialog is opened afresh from the menu
  // before the third succeeds.
  await item(page, 'Delete Drive').click()
  await button(dialog, 'Delete Forever').click()
  await expectSnackbar(page)
  await item(page, 'Delete Drive').click()
  await pressAndReload(page, button(dialog, 'Delete Forever'))
  expect(standIns.sync.drives.size).toBe(0)
  await openSettings(page, 'Data')
  // The lookahead keeps the pattern from also matching a label such as `Locale`.
  await expect(item(page, 'Local(?!e)')).toBeVisible()
  await expect(item(page, 'My Journal')).toHaveCount(0)
})

test('encryption is switched off and on, and unlocking is offered', async ({
  app,
  page,
  standIns,
}) => {
  const { drive } = await signInWithDrive(app, standIns, { passphrase: 'first secret' })
  await openSettings(page, 'Data')
  const dialog = await openDialog(page, ENCRYPTION)
  await dialog.getByLabel('Enable').uncheck()
  await pressAndReload(page, button(dialog, 'Save'))
  expect(drive.encryption).toBeNull()

  await openSettings(page, 'Data')
  await openDialog(page, ENCRYPTION)
  await expect(button(dialog, 'Save')).toBeDisabled()
  await dialog.getByLabel('Enable').check()
  // One step outside each limit: 5 characters against a minimum of 6, and 33 against a maximum of
  // 32.
  for (const [passphrase, message] of [
    ['short', 'Minimum 6 characters.'],
    ['x'.repeat(33), 'Maximum 32 characters.'],
  ] as const) {
    await enterPassphrase(dialog, passphrase)
    await expect(dialog).toContainText(message)
    await expect(button(dialog, 'Save')).toBeDisabled()
  }
  await enterPassphrase(dialog, 'second secret')
  await pressAndReload(page, button(dialog, 'Save'))
  await unlock(page, 'second secret')
  // Checked after both saving and unlocking, so neither step may have sent the passphrase in a
  // request body.
  expect(standIns.server.received(({ body }) => body.includes('second secret'))).toEqual([])
})

test('a sync under way sends no plain word to a drive that is being encrypted', async ({
  app,
  page,
  standIns,
}) => {
  const { drive } = await signInWithDrive(app, standIns)
  const { faults, server } = standIns
  const plainUploads = () => server.received(({ body }) => body.includes('Marmalade'))
  // Holds the sync run at this request, before the entry is uploaded, so that encryption can be
  // switched on in the middle of the run.
  const run = faults.stall('/accounts/invalidate')
  await writeEntry(app, 'Marmalade')
  await run.reached
  await openSettings(page, 'Data')
  const dialog = await openDialog(page, ENCRYPTION)
  await dialog.getByLabel('Enable').check()
  await enterPassphrase(dialog, 'second secret')
  // The drive is encrypted first, then the stalled run goes on while the page still waits for its
  // reply. Returning the reply sooner would let the reload end the run and hide the race.
  faults.answerOddly('/accounts/encryption', async (served) => {
    const reply = await served()
    run.release()
    const log = () => readFileSync(join(app.userData, 'logFiles/sync.txt'), 'utf8')
    // Either outcome ends the wait: a plain upload or a cancelled run. Which of them happened is
    // decided by the last assertion of the test.
    await expect.poll(() => plainUploads().length > 0 || log().includes('Cancelled')).toBe(true)
    return reply
  })
  await pressAndReload(page, button(dialog, 'Save'))
  await unlock(page, 'second secret')
  await expect.poll(() => drive.entries.all()).toMatchObject([{ encrypted: true }])
  expect(plainUploads()).toEqual([])
})

test('changed keys hold at once, also for an unsent entry', async ({ app, page, standIns }) => {
  const { drive } = await signInWithDrive(app, standIns, { passphrase: 'first secret' })
  // `drive.encryption` is read anew for each request, so uploads are dropped while the drive is
  // encrypted and pass as soon as it is not. The entry thus stays unsent until encryption is
  // switched off.
  const isEncryptedUpload = ({ path }: Received) =>
    path.endsWith('/entries/create') && !!drive.encryption
  standIns.faults.drop(isEncryptedUpload, { times: Infinity })
  await writeEntry(app, 'Only here')
  // With the list of drives failing for good, the page can't learn the new keys from it after the
  // reload and must already have them.
  standIns.faults.fail('/cloud/list', { times: Infinity })
  await openSettings(page, 'Data')
  const dialog = await openDialog(page, ENCRYPTION)
  await enterPassphrase(dialog, 'second secret')
  await pressAndReload(page, button(dialog, 'Save'))
  await unlock(page, 'second secret')

  await openSettings(page, 'Data')
  await openDialog(page, ENCRYPTION)
  await dialog.getByLabel('Enable').uncheck()
  await pressAndReload(page, button(dialog, 'Save'))
  await expect
    .poll(() => drive.entries.all())
    .toMatchObject([{ encrypted: false, text: expect.stringContaining('Only here') }])
})

test('a locked drive with entries keeps its key under a new passphrase', async ({
  page,
  standIns,
}) => {
  const { user } = userWithDrive(standIns)
  const keys = opensslKeys()
  const drive = standIns.sync.addDrive(user, 'Locked', keys)
  // One encrypted entry is enough to lock the `Enable` box, so that just the passphrase can be
  // changed.
  drive.add({ encrypted: true })
  await openDataTab(page, user)
  await item(page, 'Locked').click()
  const dialog = await openDialog(page, ENCRYPTION)
  await expect(dialog.getByLabel('Enable')).toBeDisabled()
  await dialog.getByLabel('Old Passphrase').fill('not this one')
  await enterPassphrase(dialog, 'second secret')
  await expect(dialog).toContainText('Invalid Passphrase')
  await button(dialog, 'Save').click()
  await expectSnackbar(page)

  await dialog.getByLabel('Old Passphrase').fill(PASSPHRASE)
  // The first round fails at validation. In the second, validation passes and storing the keys
  // fails. Neither may alter what the drive holds.
  for (const path of ['/accounts/validateKeys', '/accounts/encryption']) {
    standIns.faults.fail(path)
    await button(dialog, 'Save').click()
    await expectSnackbar(page)
  }
  expect(drive.encryption).toEqual(keys)
  await pressAndReload(page, button(dialog, 'Save'))
  const { publicKey = '', encryptedPrivateKey = '' } = drive.encryption ?? {}
  // The key pair stays, so entries already encrypted remain readable; what changes is the
  // passphrase that opens the private key.
  expect(publicKey).toBe(keys.publicKey)
  expect(await verifyDrivePassphrase(publicKey, encryptedPrivateKey, 'second secret')).toBe(true)
})

test('a drive can be managed that is opened before its user is known again', async ({
  page,
  standIns,
}) => {
  await signIn(page, userWithDrive(standIns).user)
  // Keeps the token request hanging across the reload, which leaves the settings open with the
  // user not yet confirmed.
  const token = standIns.faults.stall('/v1/token')
  await page.reload()
  await token.reached
  await openSettings(page, 'Data')
  await expect(item(page, 'Backups')).toBeDisabled()
  token.release()
  await expect(item(page, 'Backups')).toBeEnabled()
})

test('offline, what needs a service is disabled', async ({ page, standIns }) => {
  await openDataTab(page, userWithDrive(standIns).user)
  // Waiting for the enabled state first shows that going offline is what disables the items below.
  await expect(item(page, 'Backups')).toBeEnabled()
  expect(await accessibilityFaults(page)).toEqual([])
  await page.context().setOffline(true)
  await expect(settings(page).getByRole('checkbox', { disabled: true })).toHaveCount(3)
  const titles = ['Cloud Print', 'Export to Document', 'Backups', 'Tags', 'Shared Web Links']
  for (const title of [...titles, 'Shared Journal', ENCRYPTION, 'Delete Drive', 'Featured']) {
    await expect(item(page, title)).toBeDisabled()
  }
  // Import stays available, in contrast to the items above.
  await expect(item(page, 'Import')).toBeEnabled()
})
