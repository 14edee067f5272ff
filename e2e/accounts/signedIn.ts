/*
 * Takes the application through its sign-in dialog, for tests that need a user and perhaps a sync
 * drive. The functions build on one another: opening the dialog, submitting it, waiting for it to
 * close, and finally preparing a drive around all that. Whoever expects a refusal uses
 * `submitSignIn`, which returns the dialog without waiting for an outcome.
 */
import { expect, type Page } from '@playwright/test'
import { createDriveKeys } from '@window/accounts/keys/driveKeys'
import type { App } from '../harness'
import { fillForm } from '../harness/fillForm'
import type { StandIns } from '../standins'
import type { User } from '../standins/users'

export async function openSignIn(page: Page) {
  await page.getByRole('navigation').getByText('Cloud Services').click()
  return page.getByRole('dialog', { name: 'Sign in' })
}

export async function submitSignIn(page: Page, { email, password }: User) {
  const dialog = await openSignIn(page)
  await dialog.getByRole('button', { name: 'Sign in with E-mail' }).click()
  await fillForm(
    [dialog.getByLabel('E-mail Address'), email],
    [dialog.getByLabel('Password'), password],
  )
  // `exact` is needed because names match by substring otherwise, and `Sign in with E-mail` would
  // fit as well.
  await dialog.getByRole('button', { name: 'Sign in', exact: true }).click()
  return dialog
}

/** Signs in as a user would. The linked journals are in place when this ends. */
export async function signIn(page: Page, user: User): Promise<void> {
  // Waiting for the dialog to vanish makes a refused sign-in fail here, not somewhere later in the
  // test.
  await expect(await submitSignIn(page, user)).toBeHidden()
}

export async function unlock(page: Page, passphrase: string): Promise<void> {
  const dialog = page.getByRole('dialog', { name: 'Decrypt your journal' })
  await dialog.getByLabel('Passphrase').fill(passphrase)
  await dialog.getByRole('button', { name: 'Unlock' }).click()
  await expect(dialog).toBeHidden()
}

interface DriveOptions {
  user?: User
  name?: string
  /** Makes the drive an encrypted one. */
  passphrase?: string
}

/** A signed-in application with a new, selected and unlocked sync drive. */
export async function signInWithDrive(app: App, standIns: StandIns, options: DriveOptions = {}) {
  const { user = standIns.users.add({ displayName: 'Ada Writer' }), name, passphrase } = options
  // An empty passphrase counts as none and gives a plain drive.
  const keys = passphrase ? await createDriveKeys(passphrase) : null
  // The drive has to exist before the sign-in, so that the application finds it when it links the
  // journals.
  const drive = standIns.sync.addDrive(user, name, keys)
  await signIn(app.page, user)
  if (passphrase) await unlock(app.page, passphrase)
  return { user, drive, linkedAccountId: `sync-${drive.id}` }
}
