import { openSyncView } from '../accounts/accountScreens'
import { signInWithDrive } from '../accounts/signedIn'
import { writeEntry } from '../editor/entryEditor'
import { expect, test } from '../standins'

test.slow()

test('a server that hides the keys of an encrypted drive gets no plain word', async ({
  app,
  standIns,
}) => {
  const { drive } = await signInWithDrive(app, standIns, { passphrase: 'open sesame' })
  await writeEntry(app, 'Marmalade at sunrise')
  await expect.poll(() => drive.entries.size).toBe(1)

  drive.encryption = null
  const restarted = await app.restart()
  await restarted.getByRole('option').filter({ hasText: 'Marmalade' }).click()
  await restarted.getByRole('article').getByRole('button', { name: 'Starred' }).click()
  await writeEntry(app, 'Marmalade at noon')
  const view = await openSyncView(restarted)
  await expect(view.getByText('LCS-DS0003')).toBeVisible()
  expect(standIns.server.received(({ body }) => body.includes('Marmalade'))).toEqual([])
  expect(drive.entries.all()).toMatchObject([{ version: 1 }])
})
