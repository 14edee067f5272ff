/*
 * Tests the timeline through the running app: what its rows show, how a long journal is rendered
 * and walked by keys, deletion, throwbacks, and switching between journals. The tests seed
 * entries, act with mouse or keys, then check the list, the viewer or a dialog. Several send input
 * before the app has caught up, by holding back a script or clicking twice in one task, to check
 * that it reaches the right entry.
 */
import { DateTime } from 'luxon'
import { EntryEditor, writeEntry } from '../editor/entryEditor'
import { linkPausedDrive } from '../editor/storedRows'
import { expect, ORIGIN, test } from '../harness'
import { walkTo } from '../harness/keys'
import { seedEntries } from './seed'
import { paintLandscape } from './seed/landscapes'
import { longJournal } from './seed/longJournal'
import { chooseAction, item, items, viewer, viewerText } from './viewsPage'

test.use({ appOptions: { env: { TZ: 'UTC' } } })

test('entries appear under the days of their own zones, and previews are harmless', async ({
  page,
}) => {
  // Collects requests for the images in the seeded texts. Listening starts before the seeding, so
  // the final check covers the time when the previews are made.
  const fetched: string[] = []
  page.on('request', (request) => request.url().includes('tracker') && fetched.push(request.url()))
  await expect(page.getByText('No entries to display.')).toBeVisible()

  // 23:30Z is 8:30 on March 2 in Tokyo, so the first entry heads a day of its own although the
  // second, from 23:50Z, is the later moment.
  await seedEntries(page, [
    { date: '2024-03-01T23:30Z', timezone: 'Asia/Tokyo', text: '<p>Breakfast</p>', tags: ['Trip'] },
    {
      date: '2024-03-01T23:50Z',
      text: '<dl><dt>Later</dt><dd>the day<img src="http://127.0.0.1:9/tracker">before</dd></dl>Yet',
    },
    { date: '2024-03-01T10:00Z', type: 'markdown', text: '# Plans\nA **bold** 10<sup>6</sup>' },
    {
      date: '2024-03-01T09:00Z',
      text: '<img src="http://127.0.0.1:9/tracker" onerror="document.title=1"><script>bad()</script><blockquote>Safe<p>and</p></blockquote><ul><li>one<p>sound</p><ol><li>nested</li></ol></li></ul>',
    },
    {
      date: '2024-03-01T08:30Z',
      type: 'markdown',
      text: '5. 3. 2021 was fine\n\n12. May\n17. June',
    },
    { date: '2024-03-01T08:00Z', text: `<p>${'Much more '.repeat(40)}</p>` },
  ])

  // Texts are flattened for the preview: list items join with "·", script contents are dropped, a
  // line that begins like "5. 3. 2021" keeps its numbers, and the text of 400 characters is cut
  // with an ellipsis.
  await expect(items(page)).toHaveText([
    /8:30\sAM \(Asia\/Tokyo\)\s*Breakfast\s*trip/,
    /11:50\sPM\s*Later the day before Yet/,
    /Plans\s*A bold 10⁶/,
    /AM\s*Safe and one sound · nested\s*$/,
    /AM\s*5\. 3\. 2021 was fine 12\. May 17\. June\s*$/,
    /more Much…\s*$/,
  ])
  await expect(page.locator('.dayHeader')).toHaveText([/March 2, 2024/, /March 1, 2024/])
  expect(fetched).toEqual([])
})

test('a long journal keeps only what is near the screen in the page', async ({ app }) => {
  test.slow()
  await seedEntries(app.page, longJournal(2000, 50))
  const page = await app.restart()
  await expect(items(page).first()).toHaveAttribute('aria-setsize', '2000')

  // The jump may fall short of the last entry, so the wheel goes on until Entry 2000 is in view.
  await page.getByRole('listbox').evaluate((list) => list.scrollIntoView({ block: 'end' }))
  await expect(async () => {
    await page.mouse.move(450, 500)
    await page.mouse.wheel(0, 2000)
    await expect(item(page, 'Entry 2000')).toBeInViewport({ timeout: 1000 })
  }).toPass()
  // Fewer than 20 of the 2000 entries may have an element, and the limit for the whole page also
  // catches leftovers outside the list.
  expect(await items(page).count()).toBeLessThan(20)
  expect(await page.locator('*').count()).toBeLessThan(1500)

  await page.getByRole('listbox').press('Home')
  await page.keyboard.press('ArrowDown')
  await expect(viewerText(page).getByRole('heading')).toHaveText('Entry 2')
  await expect(page.getByRole('option', { selected: true })).toBeInViewport()
  await page.keyboard.press('PageDown')
  await expect(viewerText(page).getByRole('heading')).not.toHaveText('Entry 2')
  await expect(page.getByRole('option', { selected: true })).toBeInViewport()
  // Two PageUp after one PageDown reach beyond Entry 2, and the selection stops at Entry 1.
  await page.keyboard.press('PageUp')
  await page.keyboard.press('PageUp')
  await expect(viewerText(page).getByRole('heading')).toHaveText('Entry 1')
  await page.keyboard.press('End')
  await expect(viewerText(page).getByRole('heading')).toHaveText('Entry 2000')
  await expect(item(page, 'Entry 2000')).toBeInViewport()
  // A click on the scrollbar must leave the focus in the list, or the Home pressed next would not
  // reach it.
  await page.locator('.pagePane .os-scrollbar-vertical .os-scrollbar-handle').first().click()
  await expect(page.getByRole('listbox')).toBeFocused()

  // As large as at a zoom of 200 %.
  await page.setViewportSize({ width: 500, height: 340 })
  await page.keyboard.press('Home')
  await expect(viewerText(page).getByRole('heading')).toHaveText('Entry 1')
  await expect(page.getByRole('option', { selected: true })).toBeInViewport({ ratio: 0.5 })
})

test('the context menu deletes an entry, but only after asking', async ({ page }) => {
  await seedEntries(page, [
    { date: '2024-03-02', text: '<p>Keep</p>' },
    { date: '2024-03-01', text: '<p>Drop</p>' },
  ])
  await item(page, 'Drop').click()
  // The count at the top of the second round shows that Cancel deleted nothing.
  for (const answer of ['Cancel', 'Delete Forever']) {
    await expect(items(page)).toHaveCount(2)
    await item(page, 'Drop').click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Delete' }).click()
    await page.getByRole('button', { name: answer }).click()
    await expect(page.getByRole('dialog')).toBeHidden()
  }
  await expect(items(page)).toHaveText([/Keep/])
  await expect(page.getByText('No entries selected.')).toBeVisible()
})

test('after a deletion the keys are in the list, at the place of the deleted entry', async ({
  page,
}) => {
  const days = [8, 7, 6, 5, 4, 3, 2, 1]
  await seedEntries(
    page,
    days.map((day) => ({ date: `2024-03-0${day}`, text: `<p>Day ${day}</p>` })),
  )
  const list = page.getByRole('listbox')
  await item(page, 'Day 4').click()
  await list.press('Delete')
  await walkTo(page.getByRole('button', { name: 'Delete Forever' }))
  await page.keyboard.press('Enter')
  // A second Enter right behind the confirming one must not delete another entry: seven of eight
  // remain.
  await page.keyboard.press('Enter')
  await expect(items(page)).toHaveCount(7)
  await expect(list).toBeFocused()
  await page.keyboard.press('ArrowDown')
  await expect(viewerText(page)).toHaveText('Day 3')

  await chooseAction(page, 'Delete')
  await page.getByRole('button', { name: 'Delete Forever' }).click()
  await expect(items(page)).toHaveCount(6)
  await expect(list).toBeFocused()
  // Day 4 and Day 3 are gone, so the place lies between Day 5 and Day 2, and up leads to Day 5.
  await page.keyboard.press('ArrowUp')
  await expect(viewerText(page)).toHaveText('Day 5')

  // As fast as keys come.
  await list.press('Delete')
  await walkTo(page.getByRole('button', { name: 'Delete Forever' }))
  await page.keyboard.press('Enter')
  // Sent without waiting for the list, this must still count from the place of Day 5, whose next
  // older neighbour is now Day 2.
  await page.keyboard.press('ArrowDown')
  await expect(viewerText(page)).toHaveText('Day 2')
  await expect(items(page)).toHaveCount(5)
})

test('the keys that follow at once change nothing behind a question or a throwback', async ({
  page,
}) => {
  await seedEntries(page, [
    { date: '2024-03-01', text: '<p>Kept</p>' },
    { date: DateTime.utc().minus({ years: 4 }).toMillis(), text: '<p>Back then</p>' },
  ])
  const list = page.getByRole('listbox')
  const tile = page.getByRole('button', { name: /^Throwback/ })
  const dialog = page.getByRole('dialog')
  for (const [opener, key, code] of [
    [list, 'Delete', 'DeleteEntryDialog'],
    [tile, 'Enter', 'HeroCarouselDialog'],
  ] as const) {
    // The promise's function runs at once, so release is the real resolver before the route can
    // wait on it. Until it is called, the dialog's script is held back.
    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    await page.route(`**/${code}-*.js`, (route) => released.then(() => route.continue()))
    // Loads the page anew with the route in place, so that the dialog's script has to be requested
    // in this round.
    await page.reload()
    await item(page, 'Kept').click()
    await expect(viewerText(page)).toHaveText('Kept')
    await opener.focus()
    // The first key asks for the dialog, and the other three arrive before its script. Were they
    // to reach the page behind, Enter would press whatever the two Tabs had led to.
    for (const press of [key, 'Tab', 'Tab', 'Enter']) await page.keyboard.press(press)
    release()
    await expect(dialog.locator(':focus')).toHaveCount(1)
    await page.keyboard.press('Escape')
    await expect(dialog).toBeHidden()
    await expect(page).toHaveURL(`${ORIGIN}/`)
    await expect(
      viewer(page).getByRole('button', { name: 'Starred', pressed: false }),
    ).toBeVisible()
  }
})

test('a press before the chosen entry is there acts on it, not on the last one', async ({
  app,
  page,
}) => {
  await seedEntries(page, [
    { date: '2024-03-02', text: '<p>Last</p>' },
    { date: '2024-03-01', text: '<p>Chosen</p>' },
  ])
  await item(page, 'Last').click()
  await expect(viewerText(page)).toHaveText('Last')
  const star = viewer(page).getByRole('button', { name: 'Starred' })
  // No entry can be read between the two.
  const press = (button: HTMLElement | SVGElement, chosen: Node | null) => {
    for (const target of [chosen, button]) (target as HTMLElement).click()
  }
  await star.evaluate(press, await item(page, 'Chosen').elementHandle())
  await expect(viewerText(page)).toHaveText('Chosen')
  const starred = items(page).filter({ has: page.getByRole('img', { name: 'Starred' }) })
  await expect(starred).toHaveText([/Chosen/])

  const edit = viewer(page).getByRole('button', { name: 'Editor' })
  // The typing starts right after the click, so the keys must not be lost while the editor opens.
  // Chosen is the open entry until then: the wrong one would read "Chosen of all".
  await edit.focus()
  await edit.evaluate(press, await item(page, 'Last').elementHandle())
  await page.keyboard.type(' of all')
  const { text } = await new EntryEditor(app).ready()
  await expect(text).toHaveText('Last of all')
})

test('throwbacks begin with the one on the tile, and lead to their entry', async ({
  app,
  page,
}) => {
  // Leap years apart, so that the day exists whenever this runs.
  const ago = (years: number, days = 0) => DateTime.utc().minus({ years, days }).toMillis()
  // Far and Near are throwbacks; Now is from today, and Another day falls three days off. The
  // carousel therefore goes from 8 years straight to 4.
  await seedEntries(page, [
    { date: ago(0), text: '<p>Now</p>' },
    { date: ago(4), text: '<p>Near</p>' },
    { date: ago(4, 3), text: '<p>Another day</p>' },
    {
      date: ago(8),
      text: '<p>Far</p>',
      media: [await paintLandscape(app.files, 'dawn', 1, 'jpg')],
    },
  ])
  await page.getByRole('button', { name: /Throwback.*8 years ago/ }).click()
  const carousel = page.getByRole('dialog')
  await expect(carousel).toContainText(/8 years ago.*Far/)
  await carousel.getByRole('button', { name: 'Next' }).click()
  await expect(carousel).toContainText(/4 years ago.*Near/)
  await carousel.getByRole('button', { name: 'Previous' }).click()
  await carousel.getByRole('button', { name: 'View Entry' }).click()
  await expect(viewer(page)).toBeVisible()
  await expect(viewerText(page)).toHaveText('Far')
})

test('hundreds of throwbacks leave room for the button that closes them', async ({ page }) => {
  const date = DateTime.utc().minus({ years: 4 }).toMillis()
  // One object repeated is enough, as each element is saved as an entry of its own. The 400 fit
  // into a single batch of 500.
  await seedEntries(page, Array(400).fill({ date, text: '<p>Then</p>' }))
  await page.getByRole('button', { name: /Throwback.*4 years ago/ }).click()
  const carousel = page.getByRole('dialog')
  const close = carousel.getByRole('button', { name: 'Close' })
  await expect(close).toBeInViewport({ ratio: 1 })
  await close.click()
  await expect(carousel).toBeHidden()
})

test('a linked journal counts its unsynced entries, and opens one from the address', async ({
  launch,
}) => {
  const { page } = await launch({ settings: { selectedLinkedAccountId: 'sync-a' } })
  await linkPausedDrive(page, 'sync-a')
  const [id] = await seedEntries(page, longJournal(2, 50), 'sync-a')
  await expect(page.getByRole('button', { name: /^2 unsynced entries/ })).toBeVisible()
  // Two and 98 make 100 unsynced entries, past the 99 that the button spells out.
  await seedEntries(page, longJournal(98, 50), 'sync-a')
  await expect(page.getByRole('button', { name: /^99\+ unsynced entries/ })).toBeVisible()

  // The id belongs to Entry 1, since ids come in the order of the entries. Once followed, the
  // parameter has to be gone from the address.
  await page.goto(`${ORIGIN}/?openEntryId=${id}`)
  await expect(viewerText(page).getByRole('heading')).toHaveText('Entry 1')
  await expect(page).toHaveURL(`${ORIGIN}/`)
})

test('a switch to a journal of the other generation shows its entries, also when one returns', async ({
  launch,
}) => {
  const { page } = await launch({ settings: { selectedLinkedAccountId: 'sync-a' } })
  await linkPausedDrive(page, 'sync-a')
  await seedEntries(page, [{ date: Date.now(), text: '<p>Linked</p>' }], 'sync-a')
  await seedEntries(page, [{ date: Date.now(), text: '<p>Here</p>' }])
  // Both journals have an entry by now, and the list must show that of the selected one.
  await expect(items(page)).toHaveText([/Linked/])
  // Local comes twice, to cover the return to a journal that was shown before.
  for (const [journal, entry] of [
    ['Local', /Here/],
    ['Paused', /Linked/],
    ['Local', /Here/],
  ] as const) {
    await page.getByRole('banner').getByRole('button').first().click()
    await page.getByRole('menuitemradio', { name: journal }).click()
    await expect(items(page)).toHaveText([entry])
  }
})

test('settings that name a journal which is not here lead to the local one', async ({ launch }) => {
  const app = await launch({ settings: { selectedLinkedAccountId: 'sync-gone' } })
  // Writing through the editor shows that the local journal takes entries, not merely that a list
  // appears.
  await writeEntry(app, 'Still here')
  await expect(item(app.page, 'Still here')).toBeVisible()
})
