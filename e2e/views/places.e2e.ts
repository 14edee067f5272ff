/*
 * Checks that the timeline holds still while entries arrive above the reader, and that Timeline,
 * Media and Calendar are found as they were left. The tests seed dated entries, scroll with the
 * wheel, note where a row or tile rests on the screen, disturb the page and compare again. In the
 * last test, later steps rely on the filters, selections and positions set by earlier ones, so
 * their order matters.
 */
import type { Locator, Page } from '@playwright/test'
import { expect, test } from '../harness'
import { seedEntries } from './seed'
import { paintLandscape } from './seed/landscapes'
import { longJournal } from './seed/longJournal'
import { item, items, openView, viewer, viewerText } from './viewsPage'

test.use({ appOptions: { env: { TZ: 'UTC' } } })

const DAY = 86_400_000

/**
 * Turns the wheel down 400 pixels at a time until the target is wholly in view, so the target must
 * lie below the current position. The pointer is placed first because the wheel acts on what lies
 * under it.
 */
async function wheelTo(page: Page, target: Locator): Promise<void> {
  await expect(async () => {
    await page.mouse.move(450, 500)
    await page.mouse.wheel(0, 400)
    await expect(target).toBeInViewport({ ratio: 1, timeout: 200 })
  }).toPass({ intervals: [0] })
}

/** Once it has come to rest. */
async function heightOf(target: Locator): Promise<number> {
  // The result is the top edge, y, not a size. Two readings 150 ms apart must agree; starting from
  // NaN, a target with a box cannot pass on its first reading.
  let height = NaN
  await expect(async () => {
    const before = height
    height = (await target.boundingBox())?.y ?? NaN
    expect(height).toBe(before)
  }).toPass({ intervals: [150] })
  return height
}

/** Opens a page, and the next one before the first has read what it shows. */
async function passThrough(page: Page, path: string, next: string): Promise<void> {
  await page.evaluate(
    ([path, next]) => {
      const link = (end: string) =>
        document.querySelector<HTMLElement>(`.appNavigationDrawerList a[href$="#${end}"]`)
      // The callback runs as a microtask once the rows enter the document, ahead of timers and
      // later events. It disconnects first, so that the second page's own changes do not click
      // again.
      new MutationObserver((_changes, observer) => {
        if (!document.querySelector('.pagePane .rows')) return
        observer.disconnect()
        link(next)?.click()
      }).observe(document.body, { childList: true, subtree: true })
      link(path)?.click()
    },
    [path, next] as const,
  )
}

test('entries that arrive or grow above the reader leave the list where it is', async ({
  page,
}) => {
  const journal = longJournal(60, 50)
  await seedEntries(page, journal)
  const read = item(page, 'Entry 20')
  await wheelTo(page, read)
  await read.hover()
  const height = await heightOf(read)

  const newest = Number(journal[0]?.date)
  // Entry 18 dates from June 24, 11:00, which is 17 × 9 hours before June 30, 20:00. A minute
  // later falls into a day already listed above Entry 20, so that day grows.
  const sameDay = Number(journal[17]?.date) + 60_000
  for (const dates of [[newest + DAY], [sameDay], [3, 2, 1].map((days) => newest + days * DAY)]) {
    const count = Number(await items(page).first().getAttribute('aria-setsize'))
    await seedEntries(
      page,
      dates.map((date) => ({ date, text: '<h2>From a phone</h2>' })),
    )
    // The set size goes from 60 to 61, 62 and 65. Waiting for it makes sure that the list has
    // taken the new entries before the position is compared.
    await expect(items(page).first()).toHaveAttribute('aria-setsize', `${count + dates.length}`)
    expect(await heightOf(read)).toBeCloseTo(height, 0)
  }

  await page.getByRole('listbox').press('Home')
  await expect(item(page, 'From a phone').first()).toBeInViewport()
  await seedEntries(page, [{ date: newest + 9 * DAY, text: '<p>Just written</p>' }])
  await expect(item(page, 'Just written')).toBeInViewport()
})

test('the list is never blank while newer entries keep coming in', async ({ page }) => {
  // Oldest first, so that later batches land above earlier ones: entries 120 to 101 come first,
  // then two batches of 50.
  const journal = longJournal(120, 50).reverse()
  await seedEntries(page, journal.splice(0, 20))
  await expect(items(page).first()).toContainText('Entry 101')
  // The handle refers to the live object in the page, so frames go on being counted during the
  // seeding below.
  const blanks = await page.evaluateHandle(() => {
    const seen = { frames: 0 }
    const look = () => {
      if (!document.querySelector('[role=option]')) seen.frames++
      requestAnimationFrame(look)
    }
    look()
    return seen
  })
  // At first, the list knows only the newest forty.
  while (journal.length > 0) await seedEntries(page, journal.splice(0, 50))
  await expect(items(page).first()).toHaveAttribute('aria-setsize', '120')
  expect(await blanks.evaluate(({ frames }) => frames)).toBe(0)
})

test('each page is found as it was left', async ({ app, page }) => {
  test.slow()
  const photos = [await paintLandscape(app.files, 'dawn'), await paintLandscape(app.files, 'dusk')]
  const entries = longJournal(80, 50)
  await seedEntries(
    page,
    entries.map((entry, index) => (index % 2 ? entry : { ...entry, media: photos })),
  )
  const left = item(page, 'Entry 50')
  await wheelTo(page, left)
  await left.click()
  await expect(viewerText(page).getByRole('heading')).toHaveText('Entry 50')
  const height = await heightOf(left)

  await openView(page, 'Calendar')
  await page.getByRole('button', { name: 'Previous' }).click()
  const month = await page.getByRole('heading', { level: 1 }).innerText()

  await openView(page, 'Media')
  // June 8 holds Entry 60 at 17:00 and Entry 61 at 08:00. Of the two, Entry 61 has an even index
  // and so two photos, which makes two tiles of this name.
  const tile = page.getByRole('button', { name: 'June 8, 2024' }).first()
  await wheelTo(page, tile)
  await tile.click()
  await expect(viewer(page).getByRole('heading', { name: 'June 8, 2024' })).toBeVisible()
  const tileHeight = await heightOf(tile)

  // Written meanwhile.
  await seedEntries(page, [{ date: Date.now(), text: '<p>New</p>' }])
  await openView(page, 'Timeline')
  await expect(viewerText(page).getByRole('heading')).toHaveText('Entry 50')
  expect(await heightOf(left)).toBeCloseTo(height, 0)

  await page.getByRole('button', { name: 'daily' }).click()
  const found = item(page, 'Entry 61')
  await wheelTo(page, found)
  await found.click()
  const foundHeight = await heightOf(found)

  await openView(page, 'Calendar')
  await expect(page.getByRole('heading', { level: 1 })).toHaveText(month)
  await page.goBack()
  await expect(page.getByRole('heading', { level: 1 }).locator('..')).toContainText('daily')
  await expect(viewerText(page).getByRole('heading')).toHaveText('Entry 61')
  expect(await heightOf(found)).toBeCloseTo(foundHeight, 0)

  await openView(page, 'Media')
  await expect(viewer(page).getByRole('heading', { name: 'June 8, 2024' })).toBeVisible()
  await expect(tile).toHaveAttribute('aria-pressed', 'true')
  expect(await heightOf(tile)).toBeCloseTo(tileHeight, 0)

  await openView(page, 'Calendar')
  // Media is left again before it has read its tiles, and this short visit must not replace the
  // place remembered from the longer one.
  await passThrough(page, '/media', '/')
  await expect(page.getByRole('heading', { name: 'Timeline' })).toBeVisible()
  await openView(page, 'Media')
  await expect(tile).toBeInViewport()
  expect(await heightOf(tile)).toBeCloseTo(tileHeight, 0)

  const field = page.getByRole('textbox', { name: 'Search' })
  await field.fill('Entry')
  await field.press('Enter')
  await wheelTo(page, left)
  await openView(page, 'Calendar')
  await page.goBack()
  await expect(left).toBeInViewport()
  await openView(page, 'Calendar')
  // To search again is no way back.
  await field.fill('Entry')
  await field.press('Enter')
  await expect(page.locator('[aria-posinset="1"]')).toBeInViewport()
})
