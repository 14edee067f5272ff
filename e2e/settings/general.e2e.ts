/*
 * Drives the settings dialog through the page and reads the outcome from attributes, computed
 * styles, field values and the focus. A test opens the dialog, finds controls by their accessible
 * names and then changes or leaves them, so a renamed label breaks the tests that look for it.
 * Where a test depends on a delay or an animation, the order of its key presses and waits is the
 * very thing under test.
 */
import { expect, test } from '../harness'
import { accessibilityFaults, standsStill } from '../harness/accessibility'
import { walkTo } from '../harness/keys'
import { button, choose, openSettings } from './settingsPage'

test('theme, accent and language apply at once and survive a restart', async ({ app, page }) => {
  await openSettings(page)
  await choose(page, 'Theme', 'Dark')
  await button(page, 'Accent 4').click()
  await button(page, 'Locale').click()
  const german = page.getByRole('radio', { name: 'Deutsch' })
  await german.click()
  for (const key of ['Tab', 'Shift+Tab']) await page.keyboard.press(key)
  await expect(german).toBeFocused()
  // The labels are German from here on. Finding the Locale button under its new name shows that
  // the language changed without a restart.
  await walkTo(button(page, 'Gebietsschema'), 'Shift+Tab')
  await expect(page.locator('html')).toHaveAttribute('lang', 'de')
  // Accent 4 shows up as the suffix 3. The word boundary keeps a class such as dark30 from
  // passing.
  await expect(page.locator('.v-application')).toHaveClass(/v-theme--dark3\b/)

  const restarted = await app.restart()
  await expect(restarted.locator('html')).toHaveAttribute('lang', 'de')
  await expect(restarted.locator('.v-application')).toHaveClass(/v-theme--dark3\b/)
  expect(app.errors).toEqual([])
})

test('words that are typed over the settings choose nothing there', async ({ page }) => {
  await page.getByRole('navigation').getByText('Settings').click()
  await expect(page.getByRole('dialog').locator('.v-overlay__content')).toBeFocused()
  const theme = page.getByRole('combobox', { name: 'Theme' })
  await expect(theme).toBeVisible()
  // The letters go to whatever has the focus. In the Theme field, d could pick Dark, so the value
  // must still be System afterwards.
  for (const key of ['Escape', 'm', 'd']) await page.keyboard.press(key)
  await expect(theme).not.toBeFocused()
  await expect(theme).toHaveValue('System')
})

test('an arrow key counts although it comes before the list has faded in', async ({ page }) => {
  await openSettings(page)
  const theme = page.getByRole('combobox', { name: 'Theme' })
  await theme.press('ArrowDown')
  await page.getByRole('option', { name: 'Light' }).waitFor()
  // Sent as soon as the option is visible, with no wait for the fade. The wait comes only before
  // Enter; if this key were lost, Enter would not choose Light.
  await page.keyboard.press('ArrowDown')
  await standsStill(page)
  await page.keyboard.press('Enter')
  await expect(theme).toHaveValue('Light')
})

test('Tab leads at once into the tab that was chosen, not into the one that slides away', async ({
  page,
}) => {
  await openSettings(page)
  await expect(button(page, 'Appearance')).toBeVisible()
  for (const [tab, first] of [
    ['Security', 'Passcode'],
    ['General', 'Appearance'],
  ]) {
    await page.getByRole('tab', { name: tab }).focus()
    // Nothing is awaited between the two keys, so Tab can fall while the old tab is still sliding
    // out.
    for (const key of ['Enter', 'Tab']) await page.keyboard.press(key)
    await expect(button(page, first!)).toBeFocused()
  }
})

test('fields, switches and sliders show that they have the focus', async ({ page }) => {
  await openSettings(page)
  // Matches a control that contains the focused element, because the ring is drawn on the wrapper.
  // The slider below carries the outline itself and is found by :focus alone.
  const ringed = (control: string) => page.locator(control).filter({ has: page.locator(':focus') })
  await walkTo(page.getByRole('combobox', { name: 'Theme' }))
  await expect(ringed('.v-field')).toHaveCSS('outline-style', 'solid')
  await walkTo(page.getByRole('slider', { name: 'Line Height' }))
  await expect(page.locator(':focus')).toHaveCSS('outline-style', 'solid')
  await button(page, 'Spell Check').click()
  await walkTo(page.getByRole('checkbox', { name: 'Enable Spell Check' }))
  await expect(ringed('.v-selection-control__input')).toHaveCSS('outline-style', 'solid')
})

test('in a low window, a tab begins at its top, however far the one before was scrolled', async ({
  page,
}) => {
  await page.setViewportSize({ width: 900, height: 340 })
  await openSettings(page)
  await page.getByRole('slider', { name: 'Line Height' }).focus()
  // Proves that the pane really was scrolled; otherwise the last check would pass without showing
  // anything.
  await expect(button(page, 'Appearance')).not.toBeInViewport()
  await page.getByRole('tab', { name: 'Security' }).click()
  await expect(button(page, 'Passcode')).toBeInViewport()
})

test('the preview shows the chosen font and size', async ({ page }) => {
  await openSettings(page)
  const sample = page.frameLocator('#stylePreview').getByText('Dolor sit amet')
  // A computed size is text such as "18.5px"; parseFloat makes it 18.5, so that sizes compare as
  // numbers.
  const fontSize = () => sample.evaluate((text) => parseFloat(getComputedStyle(text).fontSize))
  await expect(sample).toHaveCSS('font-family', /Nunito/)
  const medium = await fontSize()

  await choose(page, 'Font Family', 'Jost')
  await choose(page, 'Font Size', 'Gigantic')
  await expect(sample).toHaveCSS('font-family', /Jost/)
  await expect.poll(fontSize).toBeGreaterThan(medium)

  const lineHeight = page.getByRole('slider', { name: 'Line Height' })
  // Repeated steps can pile up rounding errors. The pattern below accepts 1.8 or 1.75 but refuses
  // 1.7000000000000002.
  for (let step = 1; step <= 6; step++) await lineHeight.press('ArrowRight')
  await expect(page.locator('.lineHeight')).toHaveText(/^\d(\.\d\d?)?$/)
  // The font-family style reads Jost even where no such font exists. Loading it yields the
  // matching faces, so a length of 1 shows that the frame has one.
  expect(await sample.evaluate(async () => (await document.fonts.load('1em Jost')).length)).toBe(1)
})

test('features and help open in the system browser; Escape closes nothing', async ({ launch }) => {
  const app = await launch({ env: { RIDEVA_WEBSITE_URL: 'https://www.rideva.example' } })
  const { page } = app
  await openSettings(page)
  // Had Escape closed the dialog, the Plugins button in the next step could not be clicked.
  await page.keyboard.press('Escape')
  await button(page, 'Plugins').click()
  await page.getByRole('link', { name: 'Zapier' }).click()
  await expect
    .poll(() => app.openedLinks())
    .toEqual(['https://www.rideva.example/app/plugins/zapier'])

  await page.getByRole('tab', { name: 'Help' }).click()
  await page.getByRole('link', { name: 'Blog', exact: true }).click()
  await expect(page.getByRole('dialog').getByText('No online service')).toBeVisible()
  // Still the one link from Zapier: the Blog link showed a message and opened nothing.
  expect(app.openedLinks()).toHaveLength(1)
  await expect(page.getByText(/^Version \d+\.\d+\.\d+ \[\w+\]$/)).toBeVisible()
  await button(page, 'Live Chat').click()
  await expect(page.getByRole('dialog', { name: 'Live Chat' })).toContainText('Please sign in')
})

for (const [name, theme] of [
  ['light', 1],
  ['dark', 2],
]) {
  test(`the ${name} settings have no serious accessibility faults`, async ({ launch }) => {
    const { page } = await launch({ settings: { theme } })
    // A soft expectation records a failure and goes on, so one run reports the faults of all the
    // panes.
    const check = async () => expect.soft(await accessibilityFaults(page)).toEqual([])
    await openSettings(page)
    for (const pane of ['Appearance', 'Unit system', 'Locale', 'Spell Check', 'Plugins']) {
      await button(page, pane).click()
      await check()
    }
    for (const tab of ['Security', 'Help']) {
      await page.getByRole('tab', { name: tab }).click()
      await check()
    }
  })
}
