/*
 * Walks through the app's views as a reader does, by pointer and by keyboard: calendar, atlas,
 * media gallery, timeline tiles and search. Each test seeds its own entries, chosen so that a
 * detail decides the result, such as a time zone, a missing address or an escaped character. Many
 * checks concern the focus, which has to survive going back, closing a menu and scrolling. The
 * gallery takes tiles that are far out of sight off the page, so first and last refer to the tiles
 * present at that moment.
 */
import { expect, ORIGIN, test } from '../harness'
import { seedEntries } from './seed'
import { paintLandscape } from './seed/landscapes'
import { item, items, openView, viewer, viewerText } from './viewsPage'

test('the calendar leads to a day, by the keyboard too, and back to its month', async ({
  page,
}) => {
  // In Tokyo, 23:30 UTC on February 29 is 8:30 on March 1. So March 1 counts two entries and the
  // leap day one, although two of the three fall on February 29 in UTC.
  await seedEntries(page, [
    { date: '2024-02-29T23:30Z', timezone: 'Asia/Tokyo', text: '<p>Already March</p>' },
    { date: '2024-03-01T12:00Z', text: '<p>Noon</p>' },
    { date: '2024-02-29T12:00Z', text: '<p>Leap day</p>' },
  ])
  await page.goto(`${ORIGIN}/calendar?month=2024-02`)
  await page.getByRole('link', { name: 'February 29, 2024. Entries: 1' }).press('ArrowRight')
  await expect(page.getByRole('link', { name: 'March 1, 2024. Entries: 2' })).toBeFocused()
  // The browser goes back by these keys, and the day keeps the focus.
  await page.keyboard.press('Alt+ArrowLeft')
  await page.keyboard.press('Enter')

  await expect(page).toHaveURL(`${ORIGIN}/calendar/2024-03-01`)
  // Sorted by the moment, newest first: Noon is 12:00 UTC on March 1, and Already March lies
  // twelve and a half hours before it.
  await expect(items(page)).toHaveText([/Noon/, /Already March/])
  await expect(viewerText(page)).toHaveText('Noon')
  await page.getByRole('button', { name: 'Back' }).click()
  await expect(page.getByRole('heading', { name: 'March 2024' })).toBeVisible()
  // Whoever reads on by keys begins at the day that was read last.
  await page.getByRole('link', { name: 'March 20, 2024' }).press('Enter')
  await page.getByRole('button', { name: 'Back' }).press('Enter')
  await page.getByRole('button', { name: 'Next', exact: true }).press('Tab')
  await expect(page.getByRole('link', { name: 'March 20, 2024' })).toBeFocused()

  // An unsteady hand slips while it clicks.
  const box = await page.getByRole('link', { name: 'March 1, 2024' }).boundingBox()
  if (!box) throw new Error('The day is not shown')
  await page.mouse.move(box.x + 30, box.y + 30)
  await page.mouse.down()
  // Eight pixels across and four down with the button held; the release must still count as a
  // click, not as a drag.
  await page.mouse.move(box.x + 38, box.y + 34, { steps: 4 })
  await page.mouse.up()
  await expect(page).toHaveURL(`${ORIGIN}/calendar/2024-03-01`)
  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByRole('button', { name: 'Select Date' }).click()
  await expect(page.getByRole('button', { pressed: true })).toHaveText('Mar')
  await page.getByRole('button', { name: /^Jul/ }).click()
  await expect(page.getByRole('heading', { name: 'July 2024' })).toBeVisible()

  // February 30 does not exist; such an address must give an empty day and not roll over to March
  // 1, which has entries.
  await page.goto(`${ORIGIN}/calendar/2024-02-30`)
  await expect(page.getByText('No entries to display.')).toBeVisible()
})

test('the atlas clusters entries offline and opens their area', async ({ page }) => {
  // Gathers web requests that go anywhere but to the app itself. The listener is there before the
  // map opens, so that the map's first requests are caught too.
  const outside: string[] = []
  page.on('request', (request) => {
    if (request.url().startsWith('http') && !request.url().startsWith(ORIGIN))
      outside.push(request.url())
  })
  await seedEntries(page, [
    {
      date: '2024-03-04',
      text: '<p>Louvre</p>',
      address: 'Paris',
      location: { lat: 48.8606, lng: 2.3376 },
    },
    { date: '2024-03-03', text: '<p>Tower</p>', location: { lat: 48.8584, lng: 2.2945 } },
    {
      date: '2024-03-02',
      text: '<p>Fiji</p>',
      address: 'Suva',
      location: { lat: -17.7, lng: 178.1 },
    },
    { date: '2024-03-01', text: '<p>Nowhere</p>' },
  ])
  await openView(page, 'Atlas')
  // Louvre and Tower are about three kilometres apart and share a pin, Fiji has its own and
  // Nowhere has no place, which makes two pins.
  await expect(page.getByRole('link', { name: /^Entries: / })).toHaveCount(2)
  await expect(page.getByRole('link', { name: 'Entries: 1, Suva' })).toBeVisible()
  await page.getByRole('link', { name: 'Entries: 2' }).click()
  await expect(items(page)).toHaveText([/Louvre/, /Tower/])
  // Of the two entries, Louvre alone has an address, and it names the area for both.
  await expect(page.getByText('Near Paris')).toBeVisible()
  expect(outside).toEqual([])

  // The area runs from longitude 170 eastwards over the date line to -170. Fiji at 178.1 lies in
  // it, while Paris at about 2.3 does not.
  await page.goto(`${ORIGIN}/atlas/-60,170,60,-170`)
  await expect(items(page)).toHaveText([/Fiji/])
})

test('the gallery opens the chosen file, and sorts files into categories and types', async ({
  app,
  page,
}) => {
  const media = await Promise.all(
    ['jpg', 'png', 'gif'].map((type) => paintLandscape(app.files, 'dawn', 1, type)),
  )
  await seedEntries(page, [{ date: '2024-03-01T12:00Z', text: '<p>Three</p>', media }])
  const tiles = page.getByRole('button', { name: 'March 1, 2024' })

  await openView(page, 'Media')
  await tiles.nth(1).click()
  await expect(viewer(page).locator('.mediaStage img').last()).toHaveAttribute('src', /\.png$/)

  await openView(page, 'Media Categories')
  await page.getByRole('link', { name: /Photo/ }).click()
  // The check fails on several matches, so it also shows that the other two files are gone from
  // the gallery.
  await expect(tiles.locator('img')).toHaveAttribute('src', /\.jpg\?size=/)

  await page.getByPlaceholder('Search').click()
  await page.getByRole('button', { name: 'GIF Files' }).click()
  await expect(tiles.locator('img')).toHaveAttribute('src', /\.gif\?size=/)
})

test('the gallery is one stop for Tab, and the arrows lead to every photo', async ({
  app,
  page,
}) => {
  const media = [await paintLandscape(app.files, 'dawn')]
  // Month numbers from 12 on roll over into 2025, so the dates run from January 2024 to December
  // 2025.
  const months = Array.from({ length: 24 }, (_, index) => new Date(Date.UTC(2024, index, 5, 12)))
  await seedEntries(
    page,
    months.flatMap((date) => [
      { date: date.getTime(), text: 'One', media },
      { date: date.getTime() + 1, text: 'Two', media },
    ]),
  )
  await openView(page, 'Media')
  const tiles = page.getByRole('button', { name: /^\w+ 5, 202[45]$/ })
  await expect(page.locator('.tiles [tabindex="0"]')).toHaveCount(1)
  await tiles.first().focus()
  await page.keyboard.press('ArrowRight')
  await expect(tiles.nth(1)).toBeFocused()
  // Newest first without December 2025, where the focus already is; 23 steps down then end in
  // January 2024.
  for (const month of months.toReversed().slice(1)) {
    await page.keyboard.press('ArrowDown')
    const name = month.toLocaleDateString('en-US', { dateStyle: 'long', timeZone: 'UTC' })
    await expect(page.locator('.tiles :focus')).toHaveAccessibleName(name)
  }
  await expect(page.locator('.tiles :focus')).toBeInViewport()
  // Nothing lies below the last month, so the focus stays there and ArrowLeft leads to the last
  // tile but one.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('ArrowLeft')
  await expect(tiles.nth(-2)).toBeFocused()
  await page.keyboard.press('Home')
  await expect(tiles.first()).toBeFocused()
  await expect(tiles.first()).toBeInViewport({ ratio: 1 })
  await page.keyboard.press('End')
  await expect(tiles.last()).toBeFocused()
  await expect(tiles.last()).toHaveAccessibleName('January 5, 2024')
  await expect(tiles.last()).toBeInViewport({ ratio: 1 })
  await page.keyboard.press('Tab')
  await expect(page.locator('.tiles :focus')).toHaveCount(0)

  const viewport = page.locator('.scrollViewport').filter({ has: tiles })
  await viewport.evaluate((element) => element.scrollTo(0, 0))
  await page.getByRole('link', { name: 'Media Categories' }).focus()
  const middle = await viewport.evaluate((element) => {
    element.scrollTo(0, element.scrollHeight / 2)
    return element.scrollTop
  })
  // Waits until the tiles from the top have been taken off the page, those of December 2025 with
  // them.
  await expect(tiles.first()).not.toHaveAccessibleName('December 5, 2025')
  await page.keyboard.press('Tab')
  await expect(page.locator('.tiles :focus')).toBeInViewport({ ratio: 1 })
  // Tab picks a tile that is already in sight, so the gallery must not jump back to where the
  // focus was before.
  await expect(viewport).toHaveJSProperty('scrollTop', middle)
  await page.keyboard.press('Shift+Tab')
  await expect(page.getByRole('link', { name: 'Media Categories' })).toBeFocused()
})

test('a tile shows a reduced photo, also after it has been scrolled out of sight', async ({
  app,
  page,
}) => {
  const media = [await paintLandscape(app.files, 'dawn')]
  // Gives March 20 to 31, two digits without padding. The last is the newest and so stands at the
  // top.
  const days = Array.from({ length: 12 }, (_, index) => `2024-03-${20 + index}`)
  await seedEntries(
    page,
    days.map((date) => ({ date, text: `<p>${date}</p>`, media })),
  )
  const first = item(page, '2024-03-31')
  await expect(first.locator('.mediaTile img')).toHaveJSProperty('naturalHeight', 320)

  await first.evaluate((row) => row.closest('.scrollViewport')?.scrollBy(0, 450))
  await expect(first).not.toBeInViewport()
  await first.scrollIntoViewIfNeeded()
  await expect(first.locator('.mediaTile img')).toHaveJSProperty('naturalHeight', 320)
})

test('a search combines its text with the chosen filters, and stays live', async ({ page }) => {
  // With 1.25 these entries count as Satisfied, while the cold fish with 0.25 does not.
  const happy = { sentiment: 1.25, tags: ['food'] }
  await seedEntries(page, [
    { date: '2024-03-03', text: '<p>FISH &amp; chips</p>', ...happy },
    { date: '2024-03-02', text: '<p>Fish &amp; chips, cold</p>', sentiment: 0.25, tags: ['food'] },
    { date: '2024-03-01', text: '<p>Soup</p>', ...happy },
  ])
  const field = page.getByPlaceholder('Search')
  const main = page.getByRole('main')
  await field.click()
  await main.getByRole('button', { name: 'Neutral' }).click()
  await main.getByRole('button', { name: 'Neutral', pressed: true }).click()
  await main.getByRole('button', { name: 'Satisfied', exact: true }).click()
  await main.getByRole('button', { name: 'food' }).click()
  await expect(field, 'where Enter searches').toBeFocused()
  await main.getByRole('button', { name: 'Search' }).click()
  await expect(items(page)).toHaveText([/FISH/, /Soup/])
  await page.getByRole('button', { name: 'Filters' }).click()
  await page.getByRole('menuitem', { name: 'Satisfied' }).click()
  await expect(items(page)).toHaveText([/FISH/, /cold/, /Soup/])

  // Case does not matter, and the plain sign finds the escaped one in the markup. Soup still has
  // the tag but not the words.
  await field.fill('fish & chips')
  await expect(items(page)).toHaveText([/FISH/, /cold/])
  // A handle keeps to this very element, unlike a locator, which would find a new one in its
  // place.
  const count = await main.getByText('2', { exact: true }).elementHandle()
  await seedEntries(page, [{ date: '2020-01-01', text: '<p>More fish &amp; chips</p>', ...happy }])
  await expect(item(page, 'More fish')).toBeVisible()
  // An hourglass in its place would stay there for as long as a sync writes.
  expect(await count?.evaluate((chip) => chip.isConnected)).toBe(true)

  // These letters stand in the markup of the fish entries, but not in the text that a reader sees.
  await field.fill('amp')
  await expect(page.getByText('No entries to display.')).toBeVisible()

  const drawer = page.getByRole('navigation')
  await drawer.getByRole('link', { name: 'Timeline' }).press('Enter')
  await drawer.getByRole('button', { name: 'food' }).press('Enter')
  // Typed without clicking the field: choosing the filter must have moved the focus there.
  await page.keyboard.type('soup')
  await expect(field).toHaveValue('soup')
  await expect(items(page)).toHaveText([/Soup/])
  await page.keyboard.press('ArrowDown')
  await expect(page.getByRole('menuitem', { name: 'food' })).toBeFocused()
  await field.press('Escape')
  await drawer.getByRole('button', { name: 'Filters' }).press('Enter')
  for (const key of ['Tab', 'Tab']) await page.keyboard.press(key)
  await expect(drawer.getByRole('button', { name: 'Filters' })).toBeFocused()
  await page.keyboard.press('ArrowDown')
  await expect(page.getByRole('menuitem', { name: 'food' })).toBeFocused()
  await page.keyboard.press('Escape')

  const settings = drawer.getByRole('button', { name: 'Settings' })
  await settings.press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).press('Enter')
  await expect(settings).toBeFocused()
})
