import type { Locator } from '@playwright/test'
import { signInWithDrive } from '../accounts/signedIn'
import { enterThrice, walkTo } from '../harness/keys'
import { openSettings } from '../settings/settingsPage'
import { expect, test } from '../standins'
import { button, closeDialog, item, openDataTab, openDialog, settings } from './journalMenu'
import { userWithDrive } from './journalMenu'

test('of three Enters on what removes or sends something, only the first acts', async ({
  page,
  standIns,
}) => {
  test.slow()
  const { user, drive } = userWithDrive(standIns)
  // Six of a kind leave enough to remove: each call of the helper below takes away two, and there
  // must still be others for the focus to walk over.
  drive.add({ tags: ['a', 'b', 'c', 'd', 'e', 'f'] })
  drive.members.push(...'abcdef'.split('').map(() => standIns.users.add({}).uid))
  for (const title of 'abcdef') standIns.webLinks.add(drive, { title })
  await openDataTab(page, user)

  /** Once as fast as keys come, and once with each answer awaited. */
  async function expectOneEach(path: string, dialog: Locator, name: RegExp): Promise<void> {
    const target = button(dialog, name)
    // Counts the requests to the path since the test began, so the helper expects a path that has
    // not been called before: the first round brings the count to 1 and the second to 2.
    const sent = () => standIns.server.received(path).length
    const answered = async (count: number) => {
      await expect.poll(sent, path).toBe(count)
      // An answer is taken as handled when nothing in the dialog is marked disabled any more.
      // Going on sooner could aim the next Enter at a button that is still busy.
      await expect(dialog.locator('[aria-disabled="true"]')).toHaveCount(0)
    }
    // On the way, the focus has been on all the others.
    await walkTo(target.last())
    await enterThrice(target.first())
    await answered(1)
    await walkTo(target.last())
    // The callback expects a total of two however often it runs, so the Enters after the first
    // must not add a request.
    await enterThrice(target.first(), () => answered(2))
  }

  const tags = await openDialog(page, 'Tags')
  await expectOneEach('/tags/delete', tags, /^Remove/)
  // Six tags less the two rounds of removal.
  await expect(tags.getByRole('listitem')).toHaveCount(4)
  await page.keyboard.press('Shift+Tab')
  await expect(button(tags, 'Done')).toBeFocused()
  await closeDialog(tags, 'Done')

  const members = await openDialog(page, 'Shared Journal')
  await expectOneEach('/share/remove', members, /^Remove/)
  await expectOneEach('/share/invite', members, /^Invite/)
  await closeDialog(members)

  const links = await openDialog(page, 'Shared Web Links')
  await expectOneEach('/webLinks/delete', links, /^Remove/)
  await closeDialog(links)

  const backups = await openDialog(page, 'Backups')
  await expectOneEach('/backups/initiate', backups, /^New/)
  await closeDialog(backups)
})

test('a dialog gives the keys back to what opened it, which a second Enter does not press', async ({
  page,
  standIns,
}) => {
  const { user } = userWithDrive(standIns)
  await openDataTab(page, user)
  const tags = page.getByRole('dialog', { name: 'Tags' })
  // Escape closes the dialog from wherever the focus is, while Enter has to be pressed on Done,
  // hence the walk in the second round.
  for (const presses of [['Escape'], ['Enter', 'Enter']]) {
    await item(page, 'Tags').press('Enter')
    await expect(tags).toBeVisible()
    if (presses[0] === 'Enter') await walkTo(button(tags, 'Done'))
    // Both Enters are sent without waiting for the first to take effect. The second can thus
    // arrive when the focus is already back on the opener, and would open the dialog again if it
    // counted as a press.
    await Promise.all(presses.map((key) => page.keyboard.press(key)))
    await expect(tags).toHaveCount(0)
    await expect(item(page, 'Tags')).toBeFocused()
  }
})

test('the keys that follow at once are for the dialog, and not for what lies behind it', async ({
  page,
  standIns,
}) => {
  const { user, drive } = userWithDrive(standIns)
  // The plan is there as something to lose: if the Space meant for the dialog landed on the legacy
  // checkbox behind it, the plan would end. The last two lines of the test see that it has not.
  const legacy = { interval: 365, trusteeEmails: ['bo@example.com'] }
  drive.legacy = legacy
  await openDataTab(page, user)
  const dialog = page.getByRole('dialog', { name: 'End-to-end encryption' })

  // The first time its code is not here yet, and the second time only its animation is to come.
  for (let time = 0; time < 2; time++) {
    await item(page, 'End-to-end encryption').focus()
    for (const key of ['Enter', 'Tab', 'Space']) await page.keyboard.press(key)
    await expect(dialog).toBeVisible()
    await page.keyboard.press('Tab')
    // Exactly one focused element within the dialog proves that Tab has not led out of it.
    await expect(dialog.locator(':focus')).toHaveCount(1)
    await closeDialog(dialog, 'Cancel')
  }
  await expect(settings(page).getByRole('checkbox', { name: 'Set Up Legacy' })).toBeChecked()
  expect(drive.legacy).toEqual(legacy)
})

test('a name that is typed and pasted while its form still loads is written there, up to the Tab behind it', async ({
  page,
  standIns,
}) => {
  const { user } = userWithDrive(standIns)
  await openDataTab(page, user)
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate(() => navigator.clipboard.writeText('ses'))
  const field = page.locator('.v-dialog form input:focus')
  // The first string is the beginning of the script file to hold back, and the patterns after it
  // are the buttons that lead to the form, in the order they are pressed.
  for (const [code, ...openers] of [
    ['RenameDriveDialog', /^Rename/],
    ['CreateRidevaSyncDriveDialog', /^Add Cloud/, /^Rideva Sync Drive/],
    ['JoinSharedRidevaSyncDriveDialog', /^Add Cloud/, /^Shared Journal/],
  ] as const) {
    // The executor of a promise runs at once, so the placeholder is replaced before the route can
    // need it. From then on, calling it lets the held script through.
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    await page.route(`**/${code}-*.js`, (route) => released.then(() => route.continue()))
    for (const name of openers) await page.getByRole('button', { name }).last().click()
    await page.keyboard.type('My ')
    // With "My " already typed, the paste gives "My ses", Backspace "My se" and the next key "My
    // sea". The Tab ends what is meant for the field, so the "b" after it must not turn up.
    for (const key of ['ControlOrMeta+v', 'Backspace', 'a', 'Tab', 'b'])
      await page.keyboard.press(key)
    release()
    await expect(field).toHaveValue('My sea')
    // The field still has the focus after the replay, so typing simply goes on where the early
    // keys ended.
    await page.keyboard.type('side')
    await expect(field).toHaveValue('My seaside')
    await page.keyboard.press('Escape')
    await expect(field).toHaveCount(0)
  }
})

test('what is typed as soon as a form opens is written there, though it has the focus as a whole', async ({
  app,
  page,
  standIns,
}) => {
  await signInWithDrive(app, standIns, { passphrase: 'first secret' })
  await openSettings(page, 'Data')
  const field = page.locator('.v-dialog form input:focus')
  // The first time its code is not here yet.
  for (let time = 0; time < 2; time++) {
    await item(page, 'End-to-end encryption').click()
    // Nothing is awaited between the click and the typing. A letter lost while the form takes the
    // focus would be missing from the value below.
    await page.keyboard.type('second secret')
    await expect(field).toHaveValue('second secret')
    await page.keyboard.press('Escape')
    await expect(field).toHaveCount(0)
  }
})

test('neither a second Enter nor a held one makes a journal of the name that the form proposes', async ({
  page,
  standIns,
}) => {
  const { user } = userWithDrive(standIns)
  await openDataTab(page, user)
  const form = page.getByRole('dialog', { name: 'Create a Rideva Sync Drive' })
  const name = form.getByLabel('Display Name')

  // In the first round Enter is released and pressed anew. In the second it stays down, so the
  // next down event counts as a repeat of the held key.
  for (const isHeld of [false, true]) {
    await item(page, 'Add Cloud Service').click()
    await page.getByRole('button', { name: /^Rideva Sync Drive/ }).focus()
    await page.keyboard.down('Enter')
    if (!isHeld) await page.keyboard.up('Enter')
    // At once: an Enter that comes two seconds later is meant.
    await page.waitForFunction(() => document.activeElement?.matches('.v-dialog form input'))
    await page.keyboard.down('Enter')
    await page.keyboard.up('Enter')
    // The form must still be there and editable, which it would not be if the Enter had submitted
    // the proposed name.
    await expect(name).toBeEditable()
    await closeDialog(form, 'Cancel')
  }
  // The one drive is that which the user began with.
  expect(standIns.sync.drives.size).toBe(1)
})

test('a second Enter does not close the field that the first one has opened for a name', async ({
  page,
  standIns,
}) => {
  const { user, drive } = userWithDrive(standIns)
  drive.add({ tags: ['sea'] })
  await openDataTab(page, user)
  const field = page.locator('.v-dialog input:focus')
  const openAndType = async (opener: Locator) => {
    await opener.press('Enter')
    await expect(field).toBeEditable()
    // Comes as soon as the field can be edited, like the second half of a double press. It must
    // neither submit the unchanged name nor close the field.
    await page.keyboard.press('Enter')
    await page.keyboard.type('Lake')
    // The value is the typed word alone, so nothing of an earlier name may be left beside it.
    await expect(field).toHaveValue('Lake')
    await page.keyboard.press('Escape')
    await expect(field).toHaveCount(0)
  }
  await openAndType(item(page, 'Rename'))
  const tags = await openDialog(page, 'Tags')
  await openAndType(button(tags, 'Rename sea'))
  // Escape has discarded both names, and the extra Enter must not have sent one before that.
  for (const path of ['/accounts/rename', '/tags/rename'])
    expect(standIns.server.received(path), path).toEqual([])
})

test('Enter on the switch of the encryption makes no journal without it', async ({
  page,
  standIns,
}) => {
  const { user } = userWithDrive(standIns)
  await openDataTab(page, user)
  await item(page, 'Add Cloud Service').click()
  await page.getByRole('button', { name: /^Rideva Sync Drive/ }).click()
  const encrypted = page.getByLabel('End-to-end encryption', { exact: true })
  // Enter in a form's control may submit the form, which here would create a drive before the
  // encryption is chosen. The form must instead remain, with the switch on and the passphrase
  // field ready.
  for (const key of ['Enter', 'Space']) await encrypted.press(key)
  await expect(encrypted).toBeChecked()
  await expect(page.getByLabel('Passphrase', { exact: true })).toBeEditable()
  expect(standIns.sync.drives.size).toBe(1)
})
