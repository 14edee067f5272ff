import { openSyncView, syncAll } from '../accounts/accountScreens'
import { signInWithDrive } from '../accounts/signedIn'
import { writeEntry } from '../editor/entryEditor'
import { openDialog } from '../linked/journalMenu'
import { openSettings } from '../settings/settingsPage'
import { expect, test } from '../standins'

test.slow()

test('a server that hides the keys of an encrypted drive gets no plain word', async ({
  app,
  standIns,
}) => {
  const { user, drive } = await signInWithDrive(app, standIns, { passphrase: 'open sesame' })
  await writeEntry(app, 'Marmalade at sunrise')
  await syncAll(app.page)
  expect(drive.entries.size).toBe(1)

  drive.encryption = null
  const restarted = await app.restart()
  await restarted.getByRole('option').filter({ hasText: 'Marmalade' }).click()
  await restarted.getByRole('article').getByRole('button', { name: 'Starred' }).click()
  await writeEntry(app, 'Marmalade at noon')
  const view = await openSyncView(restarted)
  await expect(view.getByText('LCS-DS0003')).toBeVisible()

  // Nor may it have the user give the encryption up on a drive that only it calls empty.
  await view.getByRole('button', { name: 'Close' }).click()
  standIns.faults.answerOddly('/accounts/get', () => ({ data: { owner: { uid: user.uid } } }))
  await openSettings(restarted, 'Data')
  const encryption = await openDialog(restarted, 'End-to-end encryption')
  await expect(encryption.getByLabel('Enable')).toBeDisabled()
  expect(standIns.server.received(({ body }) => body.includes('Marmalade'))).toEqual([])
  // Matching an array also compares its length, so the second entry never arrived; version 1 shows
  // that the star did not either.
  expect(drive.entries.all()).toMatchObject([{ version: 1 }])
})
