import { createHash } from 'node:crypto'
import { accessibilityFaults } from '../harness/accessibility'
import { expect, test } from '../standins'
import { bytesResponse, ok } from '../standins/frame/exchange'
import { CAPTCHA_SCRIPT_PATH, REMINDER_CODE } from '../standins/management/cloudSettings'
import { bodies, button, clipboard, closeDialog, DEFAULT_ERROR, item } from './journalMenu'
import { openDataTab, openDialog, settings, userWithDrive } from './journalMenu'

const REMINDER = 'E-mail Reminder'
const SET_UP = '/cloud/setupEmailNotification2'

// Kolkata is five and a half hours ahead of UTC, so a reminder kept as a whole UTC hour shows up
// here at half past.
test.use({ appOptions: { env: { TZ: 'Asia/Kolkata' } } })

test('both tokens are switched on, copied and switched off', async ({ page, standIns }) => {
  const user = standIns.users.add()
  const { linkedAccountId } = standIns.functions.linkGoogleDrive(user).cloud
  await openDataTab(page, user)
  await expect(item(page, REMINDER)).toBeDisabled()

  for (const [title, label, field, suffix] of [
    ['Write an entry with e-mail', 'E-mail Token', 'emailToken', '@mail.rideva.invalid'],
    ['Zapier', 'API Key', 'zapierToken', ''],
  ] as const) {
    const box = settings(page).getByRole('checkbox', { name: title })
    const token = settings(page).getByRole('textbox', { name: label })
    standIns.faults.fail(/cloud\/enable/)
    // The reply need not hold the journal's record.
    standIns.faults.answerOddly(/cloud\/enable/, async (served) => (await served(), ok('done')))
    await box.click()
    await expect(box).not.toBeChecked()
    await box.press('Space')
    await expect(box).toBeChecked()
    await expect(box).toBeFocused()
    await token.click()
    await expect(settings(page)).toContainText('Token copied!')
    // The stored value is read after the copy and compared with the suffix added: the e-mail token
    // is copied as a whole address, the API key just as it is stored.
    const stored = standIns.functions.cloudFields.get(linkedAccountId)?.[field]
    expect(await clipboard(page)).toBe(stored + suffix)
    await box.click()
    await expect(token).toHaveCount(0)
    // Whatever is left of the two faults is dropped here, so that the next round starts with its
    // own pair.
    standIns.faults.clear()
  }
})

test('a reminder is saved, verified and stopped; no failure passes', async ({ page, standIns }) => {
  const { user, drive } = userWithDrive(standIns)
  const linkedAccountId = `sync-${drive.id}`
  // The record has to be there before the tab opens. The test above finds the reminder item
  // disabled right after linking, whereas with an e-mail token its dialog can be opened.
  standIns.functions.cloudFields.set(linkedAccountId, { emailToken: 'token' })
  await openDataTab(page, user)
  const dialog = await openDialog(page, REMINDER)
  const address = dialog.getByRole('textbox', { name: 'E-mail Address' })
  const failure = dialog.getByText(DEFAULT_ERROR)
  const time = dialog.getByLabel('Time', { exact: true })
  // With no reminder set, the field stands at hour 0 UTC, which is 05:30 in Kolkata.
  await expect(time).toHaveValue('05:30')
  await time.focus()
  await page.keyboard.type('0915PM')
  await address.fill('ada')
  // The minutes are dropped once the focus has left the field: 09:15 PM becomes 21:00. In UTC that
  // is 15:30, of which the whole hour 15 is sent, and hour 15 reads 20:30 in the item's text
  // further down.
  await expect(time).toHaveValue('21:00')
  await expect(dialog).toContainText('Invalid e-mail')
  await expect(button(dialog, 'Save')).toBeDisabled()
  await address.fill('Ada@Example.com')
  const clock = page.locator('.v-time-picker')
  // The time field needs one Enter to close the clock and the first input within the clock needs
  // two. Either way the focus must end on the time field.
  for (const [field, presses] of [
    [time, 1],
    [clock.locator('input').first(), 2],
  ] as const) {
    await button(dialog, 'Select Time').click()
    await expect(clock).toBeVisible()
    await field.focus()
    for (let press = 0; press < presses; press++) await page.keyboard.press('Enter')
    await expect(clock).toBeHidden()
    await expect(time).toBeFocused()
  }

  // The two failures strike at different stages: without the captcha script no set-up request goes
  // out, while the second one fails the request itself.
  for (const path of [CAPTCHA_SCRIPT_PATH, SET_UP]) {
    standIns.faults.fail(path)
    await button(dialog, 'Save').click()
    await expect(failure).toBeVisible()
    await expect(dialog).not.toContainText('Verified')
  }
  await button(dialog, 'Save').click()
  const code = dialog.getByRole('textbox', { name: 'Verification Code' })
  await code.fill('000000')
  await code.press('Enter')
  await expect(failure).toBeVisible()
  await code.fill(REMINDER_CODE)
  await button(dialog, 'Submit').click()
  await expect(dialog).toContainText('Verified')
  await expect(item(page, REMINDER)).toContainText('Send a reminder to ada@example.com at 20:30')
  expect(await accessibilityFaults(page)).toEqual([])

  standIns.faults.fail(SET_UP)
  await button(dialog, 'Stop E-mail Reminder').click()
  await expect(failure).toBeVisible()
  // The second press succeeds, and the dialog then closes by itself, which is what this helper
  // waits for.
  await closeDialog(dialog, 'Stop E-mail Reminder')
  const save = { linkedAccountId, emailLower: 'ada@example.com', hour: 15, token: 'captcha-login' }
  const stop = { linkedAccountId, emailLower: '', hour: -1 }
  // Two saves, because the round without the captcha script sent none: one failed and one went
  // through. The wrong and the right code add nothing here, and stopping was likewise tried twice.
  // The address is sent in lower case, and a stop is an empty address with hour -1.
  expect(bodies(standIns, SET_UP)).toEqual([save, save, stop, stop])

  await openDialog(page, REMINDER)
  await expect(button(dialog, 'Save')).toBeEnabled()
  await expect(dialog).not.toContainText(/Verified|Stop/)
})

const WIDGET = `const zaps = document.getElementById('zaps')
let reach = 'shut out'
try { reach = typeof top.ridevaBridge } catch {}
const templates = await fetch(new URL('/templates', import.meta.url))
const text = [zaps.getAttribute('zapstyle'), reach, await templates.text()].join(', ')
zaps.attachShadow({ mode: 'open' }).innerHTML =
  '<a href="https://zaps.example/1" target="_blank">' + text + '</a>'`
const STYLE = 'body { color: black }'

/**
 * The form that subresource integrity expects: the name of the hash, a hyphen and the digest in
 * base64.
 */
const digestOf = (text: string) => `sha384-${createHash('sha384').update(text).digest('base64')}`

test('the recipes widget runs only as pinned, away from the bridge', async ({
  launch,
  standIns,
}) => {
  // The route reads this variable at each request, so assigning it later changes what is served.
  // The addition is a mere script comment: the code would run just the same, and the digest alone
  // can stop it.
  let script = `${WIDGET} // tampered with`
  const { server } = standIns
  server.route('GET', /elements\.esm\.js$/, () =>
    bytesResponse(Buffer.from(script), 'text/javascript'),
  )
  server.route('GET', /elements\.css$/, () => bytesResponse(Buffer.from(STYLE), 'text/css'))
  server.route('GET', '/templates', () => bytesResponse(Buffer.from('two templates'), 'text/plain'))
  const app = await launch({
    env: {
      RIDEVA_ZAPIER_CDN_URL: server.origin,
      RIDEVA_ZAPIER_SCRIPT_DIGEST: digestOf(WIDGET),
      RIDEVA_ZAPIER_STYLE_DIGEST: digestOf(STYLE),
    },
  })
  const { page } = app
  await openDataTab(page, userWithDrive(standIns).user)
  // The wait begins before the dialog is opened, as the console message could otherwise pass
  // unheard. Without it, the count of zero below could hold simply because the script had not
  // arrived yet.
  const blocked = page.waitForEvent('console', (message) => message.text().includes('integrity'))
  const dialog = await openDialog(page, 'Featured Recipes')
  const recipe = dialog.frameLocator('iframe').getByRole('link')
  await blocked
  await expect(recipe).toHaveCount(0)
  await closeDialog(dialog)

  script = WIDGET
  await openDialog(page, 'Featured Recipes')
  await expect(recipe).toHaveText('row, shut out, two templates')
  // This also waits until the dialog stands still.
  expect(await accessibilityFaults(page)).toEqual([])
  await recipe.click()
  await expect.poll(() => app.openedLinks()).toEqual(['https://zaps.example/1'])
})
