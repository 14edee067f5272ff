import { signIn } from '../accounts/signedIn'
import { standsStill } from '../harness/accessibility'
import { fillForm } from '../harness/fillForm'
import { expect, test } from '../standins'
import { bytesResponse } from '../standins/frame/exchange'
import { button, openSettings } from './settingsPage'

test.slow()

test('onboarding signs in, makes the first drive and waits for a verified address', async ({
  launch,
  standIns,
}) => {
  const { page } = await launch({ settings: { seenOnboard: null } })
  const user = standIns.users.add({ emailVerified: false })
  const heading = (name: string) => page.getByRole('heading', { name, level: 1 })
  // Parts of the titles are enough here, since a heading's name matches by substring.
  for (const title of ['Welcome to', 'Your Life Companion.', 'Safe & Private.', 'Meet Tovin']) {
    await expect(heading(title)).toBeVisible()
    await page.locator('.stepLayout').getByRole('button').click()
  }
  await button(page, 'Sign In').click()
  await button(page, 'Sign in with E-mail').click()
  await fillForm(
    [page.getByLabel('E-mail Address'), user.email],
    [page.getByLabel('Password'), user.password],
  )
  await page.keyboard.press('Enter')
  const reminder = page.getByRole('dialog', { name: 'Verify your E-mail.' })
  await reminder.getByRole('button', { name: 'Later' }).click()
  await expect(reminder).toBeHidden()

  const name = page.getByLabel('Display Name')
  await name.fill('  Travels ')
  // The first attempt has to fail and leave the field focused, so that Create can send the same
  // name again.
  standIns.faults.fail('/accounts/create')
  await name.press('Enter')
  await expect(page.locator('.onboarding .whisperView')).toBeVisible()
  await expect(name).toBeFocused()
  await button(page, 'Create').click()
  await expect(heading('Verify Your E-mail')).toBeVisible()
  // An array must match in length too, so the failed attempt may not have left a second drive. The
  // spaces around '  Travels ' are gone as well.
  expect(standIns.sync.drivesOf(user)).toMatchObject([{ displayName: 'Travels' }])

  // Changed on the service side first, so that the app finds the address verified when the button
  // makes it look.
  user.emailVerified = true
  await button(page, "I've already verified").click()
  await button(page, 'Ok, got it').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('the live chat opens with a token and its links outside, and says when none can be had', async ({
  launch,
  standIns,
}) => {
  const { server, functions, faults, users } = standIns
  const app = await launch({ env: { RIDEVA_HELP_DESK_URL: server.origin } })
  const { page } = app
  // This page tries what a chat must not do to the app around it: it opens a link unasked, raises
  // an alert every 100 ms and offers a link that aims at the top window. Its listeners write each
  // key and whether its default was prevented into the title, as in 'F5true'.
  const helpDesk = Buffer.from(`<script>open('https://help.example/unasked')</script>
    <a href="https://help.example/letters" target="_blank">Lost letters</a><textarea></textarea>
    <a href="about:blank" target="_top">Away</a>
    <script>setInterval(() => alert('Stay'), 100)
    for (const type of ['keydown', 'contextmenu'])
      addEventListener(type, (e) => (document.title = (e.key ?? type) + e.defaultPrevented))</script>`)
  server.route('GET', /^\/chat\//, () => bytesResponse(helpDesk, 'text/html'))
  let expiresAt = 0
  functions.route('/zoroz/credentials', ({ uid }) => ({
    status: 'ok',
    data: { jwt: `for-${uid}`, expiresAt: ++expiresAt },
  }))
  const user = users.add()
  await signIn(page, user)
  await openSettings(page, 'Help')

  const chat = page.getByRole('dialog', { name: 'Live Chat' })
  faults.fail('/zoroz/credentials')
  await button(page, 'Live Chat').click()
  await expect(chat).toContainText("There's a problem connecting to the server.")
  await chat.getByRole('button', { name: 'Close' }).click()

  // The wait starts before the click, or a quick request could be missed. The closing `&` makes
  // the pattern match the whole uid and not just its beginning.
  const request = page.waitForRequest(new RegExp(`/chat/\\w+\\?\\w+=for-${user.uid}&`))
  await button(page, 'Live Chat').click()
  expect((await request).resourceType()).toBe('document')
  await standsStill(page)
  await chat.frameLocator('iframe').getByText('Lost letters').click()
  // The list holds the clicked link alone, so the one that the script opened by itself went
  // nowhere.
  await expect.poll(() => app.openedLinks()).toEqual(['https://help.example/letters'])

  await chat.frameLocator('iframe').getByText('Away').click()

  const message = chat.frameLocator('iframe').getByRole('textbox')
  for (const [keys, isRefused] of [
    ['F5', true],
    ['F7', true],
    ['Control+f', true],
    ['Control+p', true],
    ['Control+c', false],
  ] as const) {
    await message.press(keys)
    const told = await message.evaluate(() => document.title)
    // The title names the key without its modifier: 'Control+f' gives 'ftrue' and 'Control+c'
    // gives 'cfalse', since copying has to keep working.
    expect(told, keys).toBe(keys.split('+').at(-1)! + isRefused)
  }
  await message.click({ button: 'right', modifiers: ['Shift'] })
  // A mouse event has no `key`, so the listener falls back to the event's type.
  expect(await message.evaluate(() => document.title)).toBe('contextmenutrue')

  await chat.getByRole('button', { name: 'Close' }).click()
  // Holds back the credentials for a chat that is closed before they arrive. The chat opened after
  // it loads by itself, and the late answer must not load it a second time.
  const late = faults.stall('/zoroz/credentials')
  await button(page, 'Live Chat').click()
  await late.reached
  await chat.getByRole('button', { name: 'Close' }).click()
  await button(page, 'Live Chat').click()
  await expect(chat.getByLabel('Loading')).toBeHidden()
  const chats = () => server.received(({ path }) => path.startsWith('/chat/')).length
  // Counted before the release, so that any page the late answer loads would show up as a
  // difference.
  const opened = chats()
  const answered = page.waitForResponse(/credentials/)
  late.release()
  await answered
  // A message that is being written would go with the page.
  await page.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)))
  expect(chats()).toBe(opened)

  // As with large type.
  await page.setViewportSize({ width: 640, height: 430 })
  await expect(chat.getByRole('button', { name: 'Close' })).toBeInViewport({ ratio: 1 })
})
