import { samplePicture } from '@host/media/testing/samples'
import sharp from 'sharp'
import { writeEntry } from '../editor/entryEditor'
import { storedRows } from '../editor/storedRows'
import { fillForm } from '../harness/fillForm'
import { walkTo } from '../harness/keys'
import { expect, test } from '../standins'
import { seedEntries } from '../views/seed'
import { button, openAccountTab } from './accountScreens'
import { signInWithDrive } from './signedIn'

test('the name, the photo and the password change', async ({ app, page, standIns }) => {
  const { user } = await signInWithDrive(app, standIns)
  await openAccountTab(page)
  await button(page, 'Edit profile').click()
  const profile = page.getByRole('dialog', { name: 'Edit profile' })
  // With a space at both ends this name must leave Save disabled; only the next one can be saved.
  await profile.getByLabel('Display Name').fill(' Ada Writer ')
  await expect(button(page, 'Save')).toBeDisabled()
  await profile.getByLabel('Display Name').fill('Ada King')
  const buffer = await samplePicture(800, 600).png().toBuffer()
  // The file name has no extension, so nothing but the MIME type tells what it is.
  await profile.locator('[type=file]').setInputFiles({ name: 'a', mimeType: 'image/png', buffer })
  const frame = page.locator('.cropper-crop-box')
  await expect(frame).toBeVisible()
  /** Its width, and how far it is from the left and from the top. */
  const place = () =>
    frame.evaluate(({ style }) => `${style.width} ${style.transform}`.match(/[\d.]+/g)!.map(Number))
  // The third number, the distance from the top, is left out because the check below expects a
  // fixed value for it.
  const [width = 0, left = 0] = await place()
  await page.getByRole('group', { name: 'Move and resize the square' }).focus()
  for (const key of ['-', 'ArrowRight']) await page.keyboard.press(key)
  // The minus key takes 10 off the width, which moves the left and the top edge in by 5 each. The
  // arrow adds 10 on the left, which makes 15, and the top goes from 0 to 5.
  expect(await place()).toEqual([width - 10, left + 15, 5])
  await button(page, 'Crop profile image').click()

  // Nothing clears this refusal, yet the second Save has to succeed: it holds for one upload only.
  standIns.faults.refuse('/b/media/o', 'forbidden', { code: 403 })
  await button(page, 'Save').click()
  await expect(profile).toContainText("We couldn't update your profile.")
  // The name and the photo are saved separately, so the message must tell which part is already
  // done.
  await expect(profile).toContainText('Display Name: The task was completed')
  await button(page, 'Save').click()
  await expect(profile).toBeHidden()
  // The default keeps an empty store from throwing here; the path is then undefined and the next
  // check fails with a clear message.
  const [[path, photo] = []] = standIns.storage.objects
  expect(path).toMatch(/^from\/user1\/to\/myself\/avatars\/avatar-\d+\.png$/)
  // The source is 800 by 600, so this shows that the square was cut out and scaled to the stored
  // size.
  expect(await sharp(photo?.bytes).metadata()).toMatchObject({ width: 512, height: 512 })

  // Goes by keyboard alone, and the focus must land in the first field of the form that opens.
  await walkTo(button(page, 'Change Profile Password'))
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Password', { exact: true })).toBeFocused()
  // Only the first field ends in a space. The form must accept the pair, and the stored password
  // below has no space.
  await fillForm(
    [page.getByLabel('Password', { exact: true }), 'Abcdefgh1! '],
    [page.getByLabel('Confirm Password'), 'Abcdefgh1!'],
  )
  await button(page, 'OK').click()
  await expect(page.getByText('Your password have been successfully changed.')).toBeVisible()
  expect(user).toMatchObject({ displayName: 'Ada King', password: 'Abcdefgh1!' })
})

test('a sign-out sends what is only here first, or says how much it concerns', async ({
  app,
  page,
  standIns,
}) => {
  const { drive } = await signInWithDrive(app, standIns)
  // Refuses each upload until cleared, so the entry written next stays on this computer.
  standIns.faults.refuse(/entries\/create$/, 'forbidden', { times: Infinity, code: 403 })
  await writeEntry(app, 'only here')
  await openAccountTab(page)
  await button(page, 'Reset & Sign Out').click()
  const question = page.getByRole('dialog', { name: 'Reset & Sign Out' })
  await question.getByRole('button', { name: 'OK' }).click()
  // The first OK must not sign out: it brings up how many entries would be lost, and Cancel still
  // leads back.
  await expect(question).toContainText('1 unsynced entries')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()

  await button(page, 'Reset & Sign Out').click()
  await question.getByRole('button', { name: 'OK' }).click()
  await expect(question).toContainText('problem uploading')
  // From here uploads succeed, and the same OK in the open dialog finishes the sign-out.
  standIns.faults.clear()
  await question.getByRole('button', { name: 'OK' }).click()
  // The entry must have reached the drive, not merely have vanished with the local data.
  await expect.poll(() => drive.entries.all().map(({ previewText }) => previewText)).toHaveLength(1)
  await expect(page.getByRole('heading', { name: 'Welcome to' })).toBeVisible()
})

test('the companion’s memory and the cache are cleared', async ({ app, page, standIns }) => {
  await signInWithDrive(app, standIns)
  await openAccountTab(page)
  standIns.faults.fail('/stm/clear')
  // The row's name goes on with its description, which tells it from the dialog's button of the
  // shorter name.
  await button(page, /^Clear Zuzo Memory Erase/).click()
  const memory = page.getByRole('dialog', { name: 'Clear Zuzo Memory' })
  await memory.getByRole('button', { name: 'Clear Zuzo Memory' }).click()
  await expect(memory).toContainText('could not be cleared')
  await memory.getByRole('button', { name: 'Clear Zuzo Memory' }).click()
  await expect(memory).toBeHidden()

  const row = page.getByRole('dialog', { name: 'Settings' }).getByRole('button', { name: 'Cache' })
  // Takes the last button of the dialog, so it depends on the confirming one staying there.
  const confirm = page.getByRole('dialog', { name: 'Clear Cache' }).getByRole('button').last()
  await row.click()
  await confirm.click()
  await expect(row.locator('.mdi-check-circle')).toBeVisible()
  await expect(row).toBeDisabled()
})

test('deleting the account leaves nothing on the computer', async ({ app, page, standIns }) => {
  await signInWithDrive(app, standIns)
  await writeEntry(app, 'Soon gone')
  await seedEntries(page, [{ date: Date.now(), text: 'Nowhere else' }])
  await openAccountTab(page)
  await button(page, 'Delete Account').click()
  const dialog = page.getByRole('dialog', { name: 'Delete Account' })
  const confirm = dialog.getByRole('button', { name: 'Delete Account' })
  await expect(confirm).toBeDisabled()
  await expect(dialog).toContainText('1 entries: Delete forever?')
  await dialog.getByLabel('I have read').check()
  // The wait for the reload is set up before the click; set up afterwards, it could miss a quick
  // one.
  await Promise.all([page.waitForEvent('load', { timeout: 60_000 }), confirm.click()])

  expect(standIns.users.all.size).toBe(0)
  await expect(page.getByRole('dialog')).toBeVisible()
  // Read after the reload, so these rows come from the storage itself and not from what the old
  // page had in memory.
  expect(await storedRows(page, 'entriesV2')).toEqual([])
  expect(await storedRows(page, 'linkedAccounts')).toEqual([])
  expect(await app.invoke('renderer->main:retrieveFromStore', 'firebaseUser')).toBeFalsy()
})
