/*
 * Exercises the frame around the pages: the drawer, the back button, the search field with its
 * filter menu, dialogs, the divider and the error page. Many checks type without choosing a
 * target, so the keys go wherever the last action left the focus, and the address or a field's
 * value then tells how the app took them. Broken starts are staged with init scripts, which run
 * ahead of the page's own code at each load and so take effect only after a reload or a new
 * address.
 */
import { BINDING } from '@host/platform/chromium/protocol'
import type { Locator, Page } from '@playwright/test'
import { expect, ORIGIN, test } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { enterThrice, walkTo } from '../harness/keys'

const drawer = (page: Page) => page.locator('.appNavigationDrawer')
const searchField = (page: Page) => drawer(page).getByRole('textbox', { name: 'Search' })
const backButton = (page: Page) => page.locator('.appBar').getByRole('button', { name: 'Back' })

test('the drawer leads to every page by keyboard, and back climbs out of a sub-page', async ({
  app,
  page,
}) => {
  const pages = {
    Calendar: '/calendar',
    Media: '/media',
    Atlas: '/atlas',
    Zuzo: '/zuzo',
    Timeline: '/',
  }
  for (const [name, path] of Object.entries(pages)) {
    const link = drawer(page).getByRole('link', { name })
    await link.press('Enter')
    await expect(page).toHaveURL(ORIGIN + path)
    await expect(link).toHaveAttribute('aria-current', 'page')
    // The browser would show an address over the window.
    expect(await link.evaluate((a: HTMLAnchorElement) => URL.canParse(a.href))).toBe(false)
    await expect(backButton(page)).toBeHidden()
  }
  await walkTo(page.getByRole('button', { name: 'Skip' }), 'Shift+Tab')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('main')).toBeFocused()
  expect(app.errors).toEqual([])

  // Opening a day by its address means that no calendar page came before it in the history. Back
  // must therefore climb to the parent address and not merely retrace the last step.
  await page.goto(`${ORIGIN}/calendar/2024-02-29`)
  await backButton(page).click()
  await expect(page).toHaveURL(`${ORIGIN}/calendar`)

  await page.locator('.calendarDay').first().click()
  await expect(page).toHaveURL(/calendar\/./)
  await page.reload()
  await backButton(page).click()
  await expect(page).toHaveURL(`${ORIGIN}/calendar`)
})

test('of three Enters on the button that leads back, only the first acts', async ({ page }) => {
  // Media is visited first to give a surplus step back somewhere to go: if a further Enter acted,
  // the test could end on /media and not on an address with 'calendar'.
  for (const name of ['Media', 'Calendar']) {
    await drawer(page).getByRole('link', { name }).press('Enter')
  }
  await page.locator('.calendarDay').first().press('Enter')
  await enterThrice(backButton(page))
  await expect(backButton(page)).toHaveCount(0)
  await expect(page).toHaveURL(/calendar/)
})

test('in a low window, what takes the focus in the drawer is in view', async ({ page }) => {
  await page.setViewportSize({ width: 450, height: 340 })
  const timeline = drawer(page).getByRole('link', { name: 'Timeline' })
  const search = drawer(page).getByRole('textbox', { name: 'Search' })
  // Pairs each target with its own way of getting the focus, one directly and one by the shortcut.
  for (const [target, reach] of [
    [timeline, () => timeline.focus()],
    [search, () => page.keyboard.press('Control+f')],
  ] as const) {
    // Scrolling Tags to the top pushes the targets out of view. Without this they might be visible
    // from the start, and the check after the focus would prove nothing.
    await drawer(page)
      .getByRole('button', { name: 'Tags' })
      .evaluate((tags) => {
        tags.scrollIntoView({ block: 'start' })
      })
    await expect(target).not.toBeInViewport()
    await reach()
    // The drawer fades out beneath the logo.
    await expect.poll(async () => (await target.boundingBox())?.y).toBeGreaterThan(47)
  }
})

test('the search field searches as one types, and clears back to the timeline', async ({
  app,
  page,
}) => {
  const timeline = drawer(page).getByRole('link', { name: 'Timeline' })
  await timeline.click()
  await searchField(page).click()
  await expect(page).toHaveURL(`${ORIGIN}/search`)
  // Unencoded, `&` would end the parameter and `#` would begin the fragment. The check reads the
  // decoded value, so it holds only if both survive the trip through the address.
  await searchField(page).fill('salt & #pepper')
  await expect(page).toHaveURL((url) => url.searchParams.get('query') === 'salt & #pepper')

  await backButton(page).click()
  await expect(page).toHaveURL(`${ORIGIN}/search`)
  await expect(searchField(page)).toHaveValue('')

  // Emptying the field by key leaves the search but keeps the focus, which is why 'sea' can be
  // typed next without another click.
  await searchField(page).fill('x')
  await page.keyboard.press('Backspace')
  await expect(page).toHaveURL(`${ORIGIN}/`)
  await page.keyboard.type('sea')
  await expect(searchField(page)).toHaveValue('sea')
  // A second launch with this argument brings up the settings over the search. Closing them has to
  // return the focus to the field that had it.
  await app.launchAgain('--jump-settings')
  const settings = page.getByRole('dialog', { name: 'Settings' })
  await settings.getByRole('button', { name: 'Close' }).click()
  await expect(searchField(page)).toBeFocused()
  // Clearing by the icon also leads to the timeline but, unlike Backspace, gives up the focus.
  await drawer(page).locator('.v-field__clearable .v-icon').click()
  await expect(page).toHaveURL(`${ORIGIN}/`)
  await expect(searchField(page)).not.toBeFocused()

  // The focus on this link goes with the page.
  await page.getByRole('link', { name: 'Coach' }).click()
  await expect(page.getByRole('main')).toBeFocused()
  // Passing through the field by keyboard must not open the search page as a click does, so the
  // address stays at /coach.
  await searchField(page).focus()
  await page.keyboard.press('Tab')
  await expect(page).toHaveURL(`${ORIGIN}/coach`)
})

test('Starred is a filter that typing adds to and the menu removes', async ({ page }) => {
  await drawer(page).getByRole('button', { name: 'Starred' }).click()
  await expect(page).toHaveURL(`${ORIGIN}/search/results?favourite=true`)
  await expect(page.getByRole('menuitem', { name: 'Starred' })).toBeVisible()

  await searchField(page).click()
  await expect(page.getByRole('menu')).toBeHidden()
  await page.keyboard.type('sea')
  // Typing puts the query ahead of the filter that was already there and adds a `time`, whose
  // value is left open.
  await expect(page).toHaveURL(/results\?query=sea&favourite=true&time=\d+$/)
  await page.getByRole('menuitem', { name: 'Starred' }).click()
  await expect(page).toHaveURL(/results\?query=sea&time=\d+$/)
})

test('filters are chosen one after another with their menu open', async ({ page }) => {
  await searchField(page).click()
  for (const name of ['Satisfied', 'Walking', 'Neutral']) {
    await page.getByRole('button', { name, exact: true }).click()
  }
  // A closed menu could not be worked, and a click on no filter still closes it.
  await page.getByRole('menuitem', { name: 'Walking' }).click()
  // Given a list, `toHaveText` also fixes the number and order of the items. Three filters were
  // chosen and Walking was taken out through the menu, which leaves two filters and the two
  // commands.
  const items = ['Satisfied', 'Neutral', 'Clear All', 'Search']
  await expect(page.getByRole('menuitem')).toHaveText(items)
  await page.getByRole('heading', { name: 'Filters' }).click()
  await expect(page.getByRole('menu')).toBeHidden()

  await page.getByRole('button', { name: 'Filters' }).click()
  await expect(page.getByRole('menuitem')).toHaveText(items)
  await page.keyboard.press('Escape')
  await expect(page.getByRole('menu')).toBeHidden()
})

test('words typed on a filter that was chosen by key are searched for, and leave it chosen', async ({
  page,
}) => {
  await searchField(page).click()
  const filter = page.locator('.searchPage').getByRole('button', { name: 'Satisfied', exact: true })
  await filter.press('Enter')
  // The spaces matter: on a focused button, Space counts as a press and could undo the choice.
  // Finding `sentiment` in the address shows that the filter stood.
  await page.keyboard.type('by the sea')
  await expect(searchField(page)).toHaveValue('by the sea')
  await expect(page).toHaveURL(/results.*sentiment/)
})

test('Tab leads from a chosen filter to the next one, past the menu that removes it', async ({
  page,
}) => {
  await searchField(page).press('ArrowDown')
  const filter = (name: string) => page.getByRole('button', { name, exact: true })
  await filter('Walking').press('Space')
  await expect(page.getByRole('menuitem', { name: 'Walking' })).toBeVisible()
  // The focus has to go on to the next filter although the menu is open, and the menu closes on
  // the way.
  await page.keyboard.press('Tab')
  await expect(filter('Running')).toBeFocused()
  await expect(page.getByRole('menu')).toBeHidden()
  await page.keyboard.press('Space')
  await expect(page.getByRole('menuitem')).toHaveText(['Walking', 'Running', 'Clear All', 'Search'])

  await page.keyboard.press('Tab')
  await page.getByRole('button', { name: 'Filters' }).press('Enter')
  // Walking, Running, Clear All and Search make four. The address is still /search, because
  // choosing filters does not yet start a search here.
  await expect(page.getByRole('menuitem')).toHaveCount(4)
  await expect(page).toHaveURL(`${ORIGIN}/search`)
})

test('a click while a dialog opens acts in it, and while it fades out on what lies below', async ({
  page,
}) => {
  // Clicks at the middle of the box with the bare mouse: a box at x 100 that is 40 wide is hit at
  // 120. A locator's own click would wait until the target stops moving and can be reached, and so
  // sit out the very transition under test.
  const clickNow = async (target: Locator) => {
    const { x, y, width, height } = (await target.boundingBox())!
    await page.mouse.click(x + width / 2, y + height / 2)
  }
  await page.evaluate(() => {
    const slowly = new CSSStyleSheet()
    // Stretches the transitions to five seconds, so that the clicks below land while they are
    // still running.
    slowly.replaceSync('[class*="-transition-"] { transition-duration: 5s !important }')
    document.adoptedStyleSheets.push(slowly)
  })
  await drawer(page).getByText('Settings').click()
  const tab = page.getByRole('tab', { name: 'Data' })
  // The tab must be visible before its box is read, since an element that isn't has no box.
  await tab.waitFor()
  await clickNow(tab)
  await expect(tab).toHaveAttribute('aria-selected', 'true')

  // From here the dialog is fading out above the search field, and the click has to pass through
  // it.
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).press('Enter')
  await clickNow(searchField(page))
  await page.keyboard.type('snow')
  await expect(searchField(page)).toHaveValue('snow')
})

test('the width of the viewer is set by keyboard and by dragging, and is remembered', async ({
  app,
  page,
}) => {
  // Looks up `app.page` at each call, so that the same function finds the divider in the page that
  // follows the restart.
  const divider = () => app.page.locator('.paneDivider')
  await divider().press('ArrowLeft')
  await expect(divider()).toHaveAttribute('aria-valuenow', '52')
  await divider().hover()
  await page.mouse.down()
  // Dragging to the left edge asks for more width than the viewer may take, and the stored size
  // stops at 70.
  await page.mouse.move(0, 300)
  await page.mouse.up()
  // Polled, because the size may reach the store only after the button is released.
  await expect
    .poll(() => app.invoke('renderer->main:retrieveFromStore', 'trailingPaneSize'))
    .toBe(70)
  await app.restart()
  await expect(divider()).toHaveAttribute('aria-valuenow', '70')
})

test('files that are dropped where nothing takes them open no pages', async ({ page }) => {
  // A page cancels the drag that the browser is not to act on.
  const isCancelled = (body: HTMLElement, type: string) => {
    const dataTransfer = new DataTransfer()
    if (type === 'Files') dataTransfer.items.add(new File(['GIF89a'], 'a.gif'))
    else dataTransfer.setData(type, 'words')
    const drag = { bubbles: true, cancelable: true, dataTransfer }
    // `dispatchEvent` returns false once a listener has prevented the default, so the negation
    // yields true for a cancelled drag. Files should give true for both events, and plain text
    // false for both.
    return ['dragover', 'drop'].map((name) => !body.dispatchEvent(new DragEvent(name, drag)))
  }
  // A frame has a document of its own, whose events do not bubble into the page around it, so it
  // needs a check of its own.
  await page.evaluate(() => document.body.append(document.createElement('iframe')))
  for (const body of [page.locator('body'), page.frameLocator('iframe').last().locator('body')]) {
    expect(await body.evaluate(isCancelled, 'Files')).toEqual([true, true])
    expect(await body.evaluate(isCancelled, 'text/plain')).toEqual([false, false])
  }
})

test('a failed start shows the window with the error page, and reloading recovers', async ({
  page,
}) => {
  await expect(drawer(page)).toBeVisible()
  // The function is serialised and run in the browser, where it cannot see this module's imports,
  // so the binding's name is passed in.
  await page.addInitScript((binding) => {
    // Session storage outlives a reload. The first load sets the mark and fails, while the next
    // one finds it and starts untouched.
    if (sessionStorage.failed) return
    sessionStorage.failed = true
    const getItem = Storage.prototype.getItem
    Storage.prototype.getItem = function (key) {
      if (!key.startsWith('lc_')) return getItem.call(this, key)
      const post = Reflect.get(window, binding)
      // Wraps the binding just before the failure to note whether `appReady` is sent afterwards.
      // Each message is still passed on, so the host receives it as usual.
      Reflect.set(window, binding, (message: string) => {
        if (message.includes('appReady')) sessionStorage.appReady = 'sent'
        post(message)
      })
      throw new Error('The settings are unreadable')
    }
  }, BINDING)
  await page.reload()

  const dialog = page.getByRole('dialog', { name: 'Oh Snap!' })
  await expect(dialog).toContainText('The settings are unreadable')
  expect(await page.evaluate(() => sessionStorage.appReady)).toBe('sent')
  // Escape must leave the error page up, because Reload is looked for in it afterwards.
  await page.keyboard.press('Escape')
  expect(await accessibilityFaults(page)).toEqual([])
  await dialog.getByRole('button', { name: 'Reload' }).click()
  await expect(drawer(page)).toBeVisible()
})

test('a page that fails again after its reload is left for the timeline', async ({ page }) => {
  await page.addInitScript(() => {
    const getItem = Storage.prototype.getItem
    Storage.prototype.getItem = function (key) {
      // Fails on each load of any address but '/', with no mark to end it. The first button press
      // therefore reloads /calendar into the same error, and the second has to lead to '/', where
      // the start succeeds.
      if (location.pathname !== '/' && key.startsWith('lc_')) throw new Error('Unreadable')
      return getItem.call(this, key)
    }
  })
  await page.goto(`${ORIGIN}/calendar`)
  for (const path of ['/calendar', '/']) {
    // The first round reloads the same address, so only the load event can tell that the new page
    // has come. The wait is set up before the click so as not to miss it.
    const loaded = page.waitForEvent('load')
    await page.getByRole('dialog', { name: 'Oh Snap!' }).getByRole('button').click()
    await loaded
    await expect(page).toHaveURL(ORIGIN + path)
  }
  await expect(drawer(page)).toBeVisible()
})

// Hebrew is written from right to left, so the second case covers the mirrored layout together
// with the dark theme.
for (const { theme, locale, name, side } of [
  { theme: 1, locale: 'en', name: 'light0', side: 'left' },
  { theme: 2, locale: 'he', name: 'dark0', side: 'right' },
]) {
  test(`it starts in ${name} with the drawer on the ${side}, and is accessible`, async ({
    launch,
  }) => {
    const { page } = await launch({ settings: { theme, locale } })
    const application = page.locator('.v-application')
    await expect(application).toContainClass(`v-theme--${name}`)
    // What is seen before the interface is drawn.
    const background = await application.evaluate((root) => getComputedStyle(root).backgroundColor)
    await expect(page.locator('html')).toHaveCSS('background-color', background)
    await expect(drawer(page)).toContainClass(`v-navigation-drawer--${side}`)
    expect(await accessibilityFaults(page)).toEqual([])

    // Found by its icon, since the button's name changes with the language.
    await drawer(page).locator('button:has(.mdi-star)').click()
    await expect(page.getByRole('menu')).toBeVisible()
    expect(await accessibilityFaults(page)).toEqual([])
  })
}
