import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Locator, Page } from '@playwright/test'
import { signInWithDrive } from '../accounts/signedIn'
import type { App } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { choose, openSettings } from '../settings/settingsPage'
import { expect, test, type StandIns } from '../standins'
import { bodies, button, closeDialog, DEFAULT_ERROR, expectSnackbar, item } from './journalMenu'
import { openDataTab, openDialog, retryFailedRead, userWithDrive } from './journalMenu'

// Each message is waited out before the next is provoked.
test.slow()

test.use({ appOptions: { env: { TZ: 'Asia/Tokyo' } } })

/**
 * The entry is dated now because the forms are mostly sent with the dates they propose. Signing in
 * and opening the data tab are included, so faults meant for a dialog can be queued after this
 * call.
 */
async function driveWithEntry(page: Page, standIns: StandIns, tags: string[] = []) {
  const { user, drive } = userWithDrive(standIns)
  drive.add({ text: 'Today', dateOfJournal: new Date().toISOString(), tags })
  await openDataTab(page, user)
  return drive
}

async function download(app: App, dialog: Locator, part: number): Promise<void> {
  const path = join(app.files, 'part')
  // The answer to the save dialog has to be ready before the click that brings it up.
  await app.answerDialog(path)
  await button(dialog, `Download Part ${part}`).click()
  // The file is written some time after the click, and until it exists a read counts as empty
  // text. Comparing the contents also tells the parts apart, as they share one path. Asking for
  // the same part twice in a test would pass on the file left by the first download.
  await expect.poll(() => readFile(path, 'utf8').catch(() => '')).toBe(`part ${part}`)
}

test('a print job goes from its form to a saved file', async ({ app, page, standIns }) => {
  const drive = await driveWithEntry(page, standIns, [...'abcdef'])
  const dialog = await openDialog(page, 'Cloud Print')
  await expect(dialog).toContainText('No Print Jobs.')
  await button(dialog, 'New Print').click()
  await dialog.getByLabel('Title (Optional)').fill('Spring')
  await choose(page, 'Layout', 'Landscape')
  await dialog.getByRole('radio', { name: 'Meadow' }).click()
  const tag = (name: string) => dialog.getByRole('checkbox', { name, exact: true })
  // Five tags are the limit, so the sixth is disabled afterwards. They are ticked out of
  // alphabetical order because the request is to list their ids in the order of ticking.
  for (const name of 'ebcda') await tag(name).click()
  await expect(tag('f')).toBeDisabled()
  expect(await accessibilityFaults(page)).toEqual([])
  await button(dialog, 'Print').click()

  // Pressing the job's row leads to its details, where it cannot be deleted while it runs.
  await button(dialog, /Spring Printing in progress/).click()
  await expect(button(dialog, 'Delete')).toBeDisabled()
  const [request] = bodies(standIns, '/print/initiateByAttrs')
  // The dates are whole days in Tokyo, nine hours ahead of UTC: midnight there is 15:00 UTC of the
  // day before, and the last millisecond of the day is 14:59:59.999. Landscape makes the width the
  // larger of the two measures.
  expect(request).toEqual({
    syncDriveId: drive.id,
    title: 'Spring',
    themeId: 'meadow',
    timezone: 'Asia/Tokyo',
    dateOfJournalStart: expect.stringMatching(/T15:00:00.000Z$/),
    dateOfJournalEnd: expect.stringMatching(/T14:59:59.999Z$/),
    width: 297,
    height: 210,
    locale: 'en',
    tagIds: [...'ebcda'].map((name) => drive.tags.all().find((tag) => tag.name === name)?.id),
  })

  standIns.jobs.finish('part 1', 'part 2')
  // The dialog stays open here and has to find out by itself that the job has ended, hence the
  // long limit. The export and backup tests close and reopen it instead.
  await expect(button(dialog, 'Delete')).toBeEnabled({ timeout: 60_000 })
  await download(app, dialog, 2)
  await expectSnackbar(page, 'Success!')
  // With no path given, the save ends in the default error message, and the job stays and can
  // still be deleted.
  await app.answerDialog()
  await button(dialog, 'Download Part 1').click()
  await expectSnackbar(page)
  await button(dialog, 'Delete').click()
  await expect(dialog).toContainText('No Print Jobs.')
})

for (const [format, type] of [
  ['EPub', 'epub'],
  ['Docx', 'docx'],
] as const) {
  test(`an export as ${format} ends in a saved file`, async ({ app, page, standIns }) => {
    await driveWithEntry(page, standIns)
    const dialog = await openDialog(page, 'Export to Document')
    await button(dialog, 'Export').click()
    await dialog.getByLabel('Author (Optional)').fill('Ada')
    await expect(dialog.getByRole('radio')).toHaveCount(3)
    await choose(page, 'Export Type', format)
    // The themes belong to the EPub form. For Docx the radio buttons disappear, yet the request
    // below still carries the default theme.
    await expect(dialog.getByRole('radio')).toHaveCount(type === 'epub' ? 3 : 0)
    await button(dialog, 'Export').click()
    await expect(dialog).toContainText('Exporting in progress…')
    const [request] = bodies(standIns, '/documentExport/initiateByAttrs')
    expect(request).toMatchObject({ type, title: '', author: 'Ada', themeId: 'default' })
    // With no tag chosen the key is left out altogether, rather than sent as an empty list.
    expect(request).not.toHaveProperty('tagIds')

    standIns.jobs.finish('part 1')
    await closeDialog(dialog)
    await openDialog(page, 'Export to Document')
    // The title was left empty, so the row is found by the job's own name.
    await button(dialog, /export1/).click()
    await download(app, dialog, 1)
  })
}

test('a backup ends in a saved file, and each failure is told', async ({ app, page, standIns }) => {
  await driveWithEntry(page, standIns)
  // Each of the three calls fails once, at its first use: the list when the dialog opens, the
  // start at the first New Backup, and the deletion far below, after the downloads.
  for (const call of ['list', 'initiate', 'delete']) standIns.faults.fail(`/backups/${call}`)
  const dialog = await openDialog(page, 'Backups')
  await expectSnackbar(page)
  await retryFailedRead(dialog)
  await button(dialog, 'New Backup').click()
  await expectSnackbar(page)
  await button(dialog, 'New Backup').click()
  await expect(dialog).toContainText('Backup in progress…')

  standIns.jobs.finish('part 1')
  await closeDialog(dialog)
  await openDialog(page, 'Backups')
  await button(dialog, /backup1/).click()
  await download(app, dialog, 1)
  standIns.faults.fail(/job-parts/)
  await app.answerDialog(join(app.files, 'part'))
  await button(dialog, 'Download Part 1').click()
  await expectSnackbar(page)
  await button(dialog, 'Delete').click()
  await expectSnackbar(page)
  // The failed deletion leads back to the list with the backup still in it, so it is opened again
  // for the second try.
  await button(dialog, /backup1/).click()
  await button(dialog, 'Delete').click()
  await expect(dialog).toContainText('No backups.')
})

for (const [title, create, submit, prefix] of [
  ['Cloud Print', 'New Print', 'Print', 'print'],
  ['Export to Document', 'Export', 'Export', 'export'],
] as const) {
  test(`each refusal of ${prefix} has its message and keeps the form`, async ({
    page,
    standIns,
  }) => {
    await driveWithEntry(page, standIns)
    // The form must be usable even when its themes could not be read.
    standIns.faults.fail('/_themes')
    const dialog = await openDialog(page, title)
    await button(dialog, create).click()
    await dialog.getByLabel('Title (Optional)').fill('Spring')

    // The prefix completes the reason codes, so for an export the second one is
    // export_entries_count_zero. The wording is the same for both dialogs, and an unknown reason
    // falls back to the default message.
    for (const [reason, message] of Object.entries({
      sync_drive_encrypted_invalid_passphrase: 'You have entered invalid passphrase.',
      [`${prefix}_entries_count_zero`]:
        'There are no journal entries found between the selected dates.',
      [`${prefix}_count_limit_exceeded`]:
        'You have exceeded the print limit of entries this month.',
      [`${prefix}_entries_count_limit_exceeded`]:
        'You have exceeded the limit of entries per print.',
      something_else: DEFAULT_ERROR,
    })) {
      // One refusal is set for one press. The same form is sent five times without being filled in
      // again, which is how it shows that it outlives them.
      standIns.faults.refuse('/initiateByAttrs', reason)
      await button(dialog, submit).click()
      await expectSnackbar(page, message)
    }
    await expect(dialog.getByLabel('Title (Optional)')).toHaveValue('Spring')
    await expect(dialog.getByRole('progressbar')).toHaveCount(0)
  })
}

test('a passphrase is sent only with consent for its drive', async ({ app, page, standIns }) => {
  const { user, drive } = await signInWithDrive(app, standIns, { passphrase: 'open sesame' })
  // The second drive has the same encryption as the first, so the same passphrase would fit it.
  // Consent and unlocking must nevertheless not pass from one to the other.
  standIns.sync.addDrive(user, 'Second', drive.encryption)
  await openSettings(page, 'Data')
  const dialog = await openDialog(page, 'Cloud Print')
  const consent = dialog.getByRole('checkbox', { name: /I agree/ })
  await button(dialog, 'New Print').click()
  await expect(button(dialog, 'Print')).toBeDisabled()
  await consent.check()
  await button(dialog, 'Print').click()
  // No entry was added in this test, so this refusal is the expected end. What matters is the
  // passphrase in the request.
  await expectSnackbar(page, 'There are no journal entries found between the selected dates.')
  expect(bodies(standIns, '/initiateByAttrs')).toMatchObject([{ passphrase: 'open sesame' }])
  await closeDialog(dialog)

  // The second drive was added after signing in, and reloading brings it into the list.
  await item(page, 'Reload').click()
  await item(page, 'Second').click()
  await openDialog(page, 'Cloud Print')
  await button(dialog, 'New Print').click()
  await expect(consent).not.toBeChecked()
  await consent.check()
  await expect(button(dialog, 'Print'), 'the second drive is locked').toBeDisabled()
})
