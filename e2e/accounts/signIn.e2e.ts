import type { Page } from '@playwright/test'
import { writeEntry } from '../editor/entryEditor'
import { test as unconfigured, type App } from '../harness'
import { fillForm } from '../harness/fillForm'
import { enterThrice } from '../harness/keys'
import { expect, test } from '../standins'
import { button, selectedJournal } from './accountScreens'
import { openSignIn, signIn, signInWithDrive, submitSignIn } from './signedIn'

test.slow()

/** Ends once the window has been told of the link, whatever it makes of it. */
async function followReturnLink(app: App, link: string) {
  // The promise is wrapped in an object because `evaluateHandle` awaits a promise that is returned
  // bare. It would then block here until the message came, and the link below would not be
  // fetched. Listening before the fetch also means that a quick message cannot be missed.
  const arrival = await app.page.evaluateHandle(() => ({
    message: new Promise((resolve) => window.ridevaBridge.on('main->renderer:signIn', resolve)),
  }))
  await fetch(link)
  await arrival.evaluate(({ message }) => message)
}

/**
 * The same button carries the user's name while signed in and `Login` otherwise, so its name tells
 * the state of the session.
 */
const footer = (page: Page, name: string) =>
  page.getByRole('navigation').getByRole('button', { name })

unconfigured('without a service, signing in says so and loads no SDK', async ({ page }) => {
  const dialog = await openSignIn(page)
  await button(page, 'Sign in with Google').click()
  await expect(dialog.getByText('No online service is set up for this.')).toBeVisible()
  // A database with `firebase` in its name would be the trace of a loaded SDK. The list is read
  // after the click has been answered, so it covers what the click set off.
  const databases = await page.evaluate(() => indexedDB.databases())
  expect(databases.filter(({ name }) => name?.includes('firebase'))).toEqual([])
})

/**
 * The database comes first, then its object store. `as const` keeps the pair a tuple, so that both
 * names arrive typed in the page.
 */
const SDK_DATABASE = ['firebaseLocalStorageDb', 'firebaseLocalStorage'] as const

/** Runs `work` on the store in which the identity SDK would keep the user by itself. */
const sdkRecords = (page: Page, added?: { key: string; value: unknown }) =>
  page.evaluate(
    async ([[database, store], record]) => {
      // Turns the events of an IndexedDB request into a promise. It is defined inside the
      // evaluated function because that function runs in the page and cannot reach anything of
      // this module but its arguments.
      const settled = <Result>(request: IDBRequest<Result>) =>
        new Promise<Result>((resolve, reject) => {
          request.onsuccess = () => resolve(request.result)
          request.onerror = () => reject(request.error)
        })
      // Opening without a version takes the database as it is. If it did not exist yet, an empty
      // one would be created and the transaction below would throw for want of the store, so the
      // SDK must have set it up before.
      const db = await settled(indexedDB.open(database))
      const records = db.transaction(store, 'readwrite').objectStore(store)
      // Writing and reading share one transaction. It survives the `await` between them because
      // the code goes on in a microtask of the success event, before the transaction can commit by
      // itself.
      if (record) await settled(records.put({ fbase_key: record.key, value: record.value }))
      const found = await settled(records.getAllKeys())
      // A connection left open would hold up a later upgrade or deletion of the database.
      db.close()
      return found.filter((key) => String(key).includes('authUser'))
    },
    [SDK_DATABASE, added] as const,
  )

test('the session outlasts a restart outside the browser’s database, also an earlier one', async ({
  app,
  standIns,
}) => {
  const user = standIns.users.add({ displayName: 'Ada Writer' })
  await signIn(app.page, user)
  expect(await sdkRecords(app.page)).toEqual([])

  // As an earlier release left it.
  const key = `firebase:authUser:${standIns.env.RIDEVA_FIREBASE_API_KEY}:[DEFAULT]`
  // Takes the record from the store behind the bridge before saving its key there without a value.
  // `JSON.stringify` carries the key alone, and the record returned is what gets planted in the
  // browser's database next.
  const value = await app.page.evaluate(async (name) => {
    const { ridevaBridge } = window
    const stored = await ridevaBridge.invoke('renderer->main:retrieveFromStore', name)
    await ridevaBridge.invoke('renderer->main:saveToStore', JSON.stringify({ key: name }))
    return stored
  }, key)
  expect(value).toMatchObject({ uid: user.uid })
  // Getting the key back proves that the record was planted. Without that, the empty list after
  // the restart would prove nothing.
  expect(await sdkRecords(app.page, { key, value })).toEqual([key])
  await app.restart()
  // Polled, since the restarted page needs a moment to empty the database. The footer then shows
  // that the user was taken over and not merely deleted.
  await expect.poll(() => sdkRecords(app.page)).toEqual([])
  await expect(footer(app.page, 'Ada Writer')).toBeVisible()
})

test('a wrong password, a reset, a new account and its verification', async ({
  page,
  standIns,
}) => {
  const known = standIns.users.add()
  const dialog = await submitSignIn(page, { ...known, password: 'wrong' })
  await expect(dialog.getByText('Incorrect E-mail and Password.')).toBeVisible()
  // Typed without a click: after the refusal the password field must have the focus with its old
  // text selected, or the value would not be exactly `right`.
  await page.keyboard.type('right')
  await expect(dialog.getByLabel('Password')).toHaveValue('right')
  // Enter pressed repeatedly may still send just one mail. The list of mails below holds a single
  // `PASSWORD_RESET`.
  await enterThrice(button(page, 'Forgot Password'), () =>
    expect(dialog.getByText('An email to reset your password')).toBeVisible(),
  )

  await button(page, /^New here/).click()
  await fillForm(
    [page.getByLabel('E-mail Address'), 'new@example.com'],
    [page.getByLabel('Password', { exact: true }), 'Abcdefgh1!'],
    [page.getByLabel('Confirm Password'), 'Abcdefgh1!'],
  )
  await button(page, 'Create Account').click()

  const verification = page.getByRole('dialog', { name: 'Verify your E-mail.' })
  const failure = verification.getByText("There's a problem connecting to the server.")
  await expect(verification).toContainText('new@example.com')
  standIns.faults.fail('accounts:lookup')
  await button(page, "I've already verified").click()
  await expect(failure).toBeVisible()
  // The failed check was not counted, so the first label is still bare. From there each click
  // raises the number: the first leads to ` (1)`, and the fifth, on ` (4)`, to the ` (5)` clicked
  // at the end.
  for (const count of ['', ' (1)', ' (2)', ' (3)', ' (4)']) {
    await button(page, `I've already verified${count}`).click()
  }
  standIns.faults.fail('accounts:sendOobCode')
  await button(page, 'Send verification e-mail again').click()
  await expect(failure).toBeVisible()
  await button(page, 'Send verification e-mail again').click()
  await expect(button(page, 'Sent')).toBeDisabled()
  // Creating the account sent the first verification mail and the second click on sending again
  // the other. The attempt that failed in between leaves no mail.
  expect(standIns.identity.mails.map(({ type, to }) => `${type} ${to}`)).toEqual([
    `PASSWORD_RESET ${known.email}`,
    'VERIFY_EMAIL new@example.com',
    'VERIFY_EMAIL new@example.com',
  ])

  for (const user of standIns.users.all.values()) user.emailVerified = true
  await button(page, "I've already verified (5)").click()
  await expect(verification).toBeHidden()
})

test('the return link counts only while a sign-in waits for it', async ({
  app,
  page,
  standIns,
}) => {
  const { users, identity, server } = standIns
  const stranger = users.add({ displayName: 'Stranger' })
  const dialog = await openSignIn(page)
  await button(page, 'Sign in with Apple').click()
  await expect.poll(() => app.openedLinks()).toHaveLength(1)
  // The address to return to is read from the link that the application opened, and it serves for
  // all three return links below.
  const redirect = new URL(app.openedLinks()[0] ?? '').searchParams.get('redirect') ?? ''

  await button(page, 'Back').click()
  // Nothing waits here any more, as `Back` withdrew the attempt while the dialog stayed open. The
  // same link is followed again once the dialog is closed.
  await followReturnLink(app, identity.returnLink(redirect, stranger))
  await button(page, 'Cancel').click()
  await expect(dialog).toBeHidden()
  await followReturnLink(app, identity.returnLink(redirect, stranger))

  await openSignIn(page)
  await button(page, 'Sign in with Google').click()
  await followReturnLink(app, identity.returnLink(redirect, users.add({ displayName: 'Ada' })))
  await expect(footer(page, 'Ada')).toBeVisible()
  // One exchange of a token for three links followed: the two for the stranger did not even cause
  // a request.
  expect(server.received('accounts:signInWithCustomToken')).toHaveLength(1)
})

test('a session outlasts an outage, and another account wipes nothing', async ({
  app,
  standIns,
}) => {
  await writeEntry(app, 'Kept on this computer')
  const { user } = await signInWithDrive(app, standIns)

  // The pattern matches any address, so the restarted application reaches no service and must know
  // its user from what it has stored.
  standIns.faults.drop(/./, { times: Infinity })
  let page = await app.restart()
  await expect(footer(page, 'Ada Writer')).toBeVisible()
  await writeEntry(app, 'Written during the outage')
  standIns.faults.clear()

  // Ended on the side of the service while the application still holds its session, which it finds
  // out after the restart.
  standIns.identity.endSessions()
  page = await app.restart()
  await expect(footer(page, 'Login')).toBeVisible()

  await signIn(page, standIns.users.add())
  await expect(page.getByText('does not match the previous one')).toBeVisible()
  await expect(footer(page, 'Login')).toBeVisible()
  // Both entries, the one from before the first sign-in and the one from the outage, are still
  // listed after the other account was turned away.
  await expect(page.getByRole('option')).toHaveCount(2)
  await selectedJournal(page, 'Local').click()
  await expect(page.getByRole('menuitemradio')).toHaveText(['My Journal', 'Local'])
  // Closes the menu of journals, which was opened just to read its items, before the sign-in
  // starts.
  await page.keyboard.press('Escape')

  await signIn(page, user)
  await expect(footer(page, 'Ada Writer')).toBeVisible()
})
