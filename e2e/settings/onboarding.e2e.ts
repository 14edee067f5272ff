/*
 * Walks a start whose `seenOnboard` setting is null through the onboarding screens, then restarts
 * the app to see that they stay away. Requests are recorded from before the first check, so that
 * the later look for `.invalid` addresses covers the whole walk. The second test begins from the
 * same setting and changes the language before any step is taken.
 */
import { expect, test } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { walkTo } from '../harness/keys'
import { button } from './settingsPage'

test.use({ appOptions: { settings: { seenOnboard: null } } })

test('a first start without a network leads through onboarding, once', async ({ app, page }) => {
  const requested: string[] = []
  page.on('request', (request) => requested.push(request.url()))
  const heading = (name: string) => page.getByRole('heading', { name })

  await expect(heading('Welcome to Rideva!')).toBeVisible()
  // Escape must not dismiss the walkthrough: the click that follows finds its button only while
  // the screen still stands.
  await page.keyboard.press('Escape')
  await button(page, 'Next').click()
  for (const title of ['Your Life Companion.', 'Safe & Private.', 'Meet Tovin & Mirel.']) {
    await expect(heading(title)).toBeVisible()
    await walkTo(button(page, 'Next'))
    await page.keyboard.press('Enter')
  }

  await button(page, 'Terms of Use').click()
  await expect(
    page.getByRole('dialog').getByText('No online service is set up for this.'),
  ).toBeVisible()
  // The notice appeared in place of a page, so by now no link may have been handed to the outside.
  expect(app.openedLinks()).toEqual([])
  expect(await accessibilityFaults(page)).toEqual([])
  await button(page, 'Later').click()
  await expect(heading('Congratulations!')).toBeVisible()
  await button(page, 'Ok, got it').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(requested.filter((url) => url.includes('.invalid'))).toEqual([])

  const restarted = await app.restart()
  await restarted.getByRole('navigation').getByText('Calendar').click()
  await expect(restarted.getByRole('dialog')).toHaveCount(0)
  expect(app.errors).toEqual([])
})

test('choosing Arabic mirrors the walkthrough at once', async ({ page }) => {
  await button(page, 'Language').click()
  await page.getByRole('radio', { name: 'العربية' }).click()
  await expect(page.locator('.onboarding')).toHaveCSS('direction', 'rtl')
  await expect(page.locator('.onboarding .mdi-chevron-left')).toBeVisible()
})
