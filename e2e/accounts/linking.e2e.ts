import { createDriveKeys } from '@window/accounts/keys/driveKeys'
import { rowsOf } from '../data/dataTab'
import { photoFromParis, startEntry, writeEntry } from '../editor/entryEditor'
import { holdEntries, storedRows } from '../editor/storedRows'
import { accessibilityFaults } from '../harness/accessibility'
import { fillForm } from '../harness/fillForm'
import { expect, test } from '../standins'
import { addCloud, button, openSyncView, selectedJournal, syncAll } from './accountScreens'
import { signIn, signInWithDrive, unlock } from './signedIn'

// Outside a test this triples the time limit of all tests in the file.
test.slow()

test('a shared drive, a self-hosted drive and Google Drive', async ({ app, page, standIns }) => {
  const { users, sync, selfHosted, functions } = standIns
  const user = users.add()
  await signIn(page, user)

  // The owner is a second user, so the signed-in one can get in only through the invitation.
  const drive = sync.addDrive(users.add(), 'Family')
  drive.add({ text: 'From a relative' })
  sync.invitations.set('welcome', { drive, expiry: Infinity })
  await addCloud(page, 'Shared Journal')
  await page.getByLabel('Invite Code').fill('unknown')
  await button(page, 'Join').click()
  await expect(page.getByText('Invalid invite code.')).toBeVisible()
  await page.getByLabel('Invite Code').fill('welcome')
  await button(page, 'Join').click()
  await expect(page.getByRole('option')).toContainText('From a relative')

  const { access } = selfHosted.addDrive()
  await addCloud(page, 'Self-Hosted')
  // Two fields are wrong at once. The address is refused for its scheme first, and only with a
  // good address does the wrong token show, as an invalid server. Each retry corrects one field
  // and relies on the others keeping their text.
  await fillForm(
    [page.getByLabel('URL'), 'http://journal.example.com'],
    [page.getByLabel('Sync Drive ID'), access.syncDriveId],
    [page.getByLabel('API Token'), 'wrong'],
  )
  await button(page, 'Add').click()
  await expect(page.getByText('URL must begin with "https://"')).toBeVisible()
  await page.getByLabel('URL').fill(access.url)
  await button(page, 'Add').click()
  await expect(page.getByText('Invalid Server.')).toBeVisible()
  await page.getByLabel('API Token').fill(access.apiToken)
  await button(page, 'Add').click()

  await addCloud(page, 'Google Drive')
  await expect.poll(() => app.openedLinks()).toHaveLength(1)
  // The service must know of the link before the redirect below tells the app to go on.
  functions.linkGoogleDrive(user)
  // Plays the browser's part: it takes the return address from the link that the app opened and
  // calls it. The poll above ensures that there is a link to parse.
  await fetch(`${new URL(app.openedLinks()[0] ?? '').searchParams.get('redirect')}?payload=drive`)
  await syncAll(page)
  await selectedJournal(page, 'Family').click()
  const journals = ['Family', 'My Journal', 'Google Drive', 'Local']
  // A list of texts checks number and order too, so there must be exactly these four.
  await expect(page.getByRole('menuitemradio')).toHaveText(journals)
  await page.getByRole('menuitemradio', { name: 'Local' }).click()

  await selectedJournal(page, 'Local').focus()
  // Enter opens the menu at the current item, Local, which is last; one step up is Google Drive,
  // and Enter selects it.
  for (const key of ['Enter', 'ArrowUp', 'Enter']) await page.keyboard.press(key)
  await expect(selectedJournal(page, 'Google Drive')).toBeVisible()
})

test('the local journal moves into a drive with its photo', async ({ app, page, standIns }) => {
  // Written before the sign-in, while there is only the local journal to hold it.
  await writeEntry(app, 'Before the cloud', { media: [await photoFromParis(app.files)] })
  const { drive } = await signInWithDrive(app, standIns)
  const view = await openSyncView(page)
  await view.getByRole('group', { name: 'Local' }).getByLabel('Options').click()
  await page.getByRole('menuitem', { name: 'Move to Cloud' }).click()
  await expect(button(page, 'Move')).toBeDisabled()
  await page.getByRole('radio', { name: 'My Journal' }).click()
  await button(page, 'Move').click()

  await expect(selectedJournal(page, 'My Journal')).toBeVisible()
  await syncAll(page)
  // Matching against a list demands the same length, so the entry must have arrived once and not
  // twice.
  expect(drive.entries.all()).toMatchObject([{ text: expect.stringContaining('Before the cloud') }])
  expect(drive.files.all()).toHaveLength(1)
})

test('a move that is left half-way, after a question, goes on at the next start', async ({
  app,
  page,
  standIns,
}) => {
  await writeEntry(app, 'Before the cloud')
  await signInWithDrive(app, standIns)
  // Lets the first sync finish before the entries are held, so that what hangs below is the move.
  await syncAll(page)
  const view = await openSyncView(page)
  await view.getByRole('group', { name: 'Local' }).getByLabel('Options').click()
  await page.getByRole('menuitem', { name: 'Move to Cloud' }).click()
  const dialog = page.getByRole('dialog', { name: 'Move to Cloud' })
  await dialog.getByRole('radio', { name: 'My Journal' }).click()
  await page.evaluate(holdEntries)
  await button(page, 'Move').click()
  await expect(dialog.getByRole('status')).toContainText('Loading…')
  const targets = () => storedRows(page, 'linkedAccounts')
  // The move has to be on record before the window closes, because the next start has only the
  // stored rows to go on from.
  await expect.poll(targets).toMatchObject([{ movingFrom: '' }])
  await expect(dialog.getByRole('button', { name: 'Close' })).toHaveCount(0)
  // Without this option the page would close with no chance to ask. With it, the call does not
  // wait for the closing, so the question can be answered next.
  await page.close({ runBeforeUnload: true })
  const question = page.getByRole('dialog', { name: 'Unsaved Changes' })
  // Not awaited here: the app may be gone before the click returns, so the promise goes to the
  // helper that waits for the exit.
  const answer = question.getByRole('button', { name: 'Yes' }).click()
  expect(await app.exitsAfter(answer)).toBe(0)

  // The old `page` went with the process; all checks from here on need the new one.
  const restarted = await app.start()
  await expect(selectedJournal(restarted, 'My Journal')).toBeVisible()
  await expect(restarted.getByRole('option')).toContainText('Before the cloud')
  await expect(restarted.getByRole('dialog')).toHaveCount(0)
  // Nothing may stay behind in the store that the entry was moved out of.
  expect(await storedRows(restarted, 'entriesV1')).toEqual([])
})

test('the sync view shows a failure, pauses and resumes', async ({ app, page, standIns }) => {
  // Set before the sign-in, so that the very first sync already runs into it.
  standIns.faults.refuse('/entries/changes', 'forbidden', { times: Infinity })
  const { drive } = await signInWithDrive(app, standIns)
  const journal = (await openSyncView(page)).getByRole('group', { name: 'My Journal' })
  await expect(journal).toContainText('Error Code: LCS-')
  expect(await accessibilityFaults(page)).toEqual([])

  await journal.getByLabel('Options').click()
  await page.getByRole('menuitem', { name: 'Pause Sync' }).click()
  await expect(journal).toContainText('Synchronization is Paused.')
  standIns.faults.clear()
  // Added while the sync is paused and the fault is gone, so its arrival shows that resuming
  // fetches by itself.
  drive.add({ text: 'Came meanwhile' })
  await journal.getByLabel('Options').click()
  await page.getByRole('menuitem', { name: 'Resume Sync' }).click()
  await expect(page.getByRole('option')).toContainText('Came meanwhile')
  await expect(journal).not.toContainText('Error Code')
})

test('unsent writing outlives the removal from a shared drive', async ({ app, standIns }) => {
  const { drive } = await signInWithDrive(app, standIns)
  // Keeps the entry and its photo from reaching the drive, so this computer has the only copy.
  standIns.faults.drop('/entries/create', { times: Infinity })
  await writeEntry(app, 'Only here', { media: [await photoFromParis(app.files)] })
  drive.members = []
  // Stands for a returning connection, which makes the app turn to the drive and find the
  // membership gone.
  await app.page.evaluate(() => dispatchEvent(new Event('online')))

  await expect(selectedJournal(app.page, 'My Journal')).toBeHidden()
  const entry = app.page.getByRole('option').filter({ hasText: 'Only here' })
  // An image element alone would prove little; its natural width is 320 only if the stored file
  // could be read and decoded.
  await expect(entry.locator('img[src*="mediaFilesV1"]')).toHaveJSProperty('naturalWidth', 320)
})

test('a question that opens by itself takes no word of an entry', async ({
  app,
  page,
  standIns,
}) => {
  const { drive } = await signInWithDrive(app, standIns)
  const editor = await startEntry(app)
  await editor.type('Soup, ')

  // As another computer does with the same drive.
  const keys = (await createDriveKeys('open sesame'))!
  // The drive becomes encrypted while an entry is open in the editor and partly written.
  drive.encryption = keys
  // Going offline and back raises the browser's own events, so the app looks at the drive again
  // without a click.
  await page.context().setOffline(true)
  await page.context().setOffline(false)
  const { publicKey } = keys
  // Waits until the app has stored the new key. Typing earlier could finish before there was any
  // reason to ask for the passphrase.
  await expect.poll(() => rowsOf(page, 'linkedAccounts')).toMatchObject([{ publicKey }])

  // Typed without another click into the text. A question that took the focus now would swallow
  // these letters, and the next check would miss them.
  await editor.type('bread and wine')
  await expect(editor.text).toHaveText('Soup, bread and wine')
  await editor.done()
  // Only now, with the entry finished, is the passphrase given, and the whole text must still be
  // there.
  await unlock(page, 'open sesame')
  await expect(page.getByRole('option')).toContainText('Soup, bread and wine')
})
