/*
 * Audits the app's views in both themes and then checks them under colours that the system
 * imposes. The audit runs on the empty timeline, on an open entry and on the paths in VIEWS, after
 * waiting for content so that a page still loading is not passed by mistake. Under forced colours,
 * backgrounds can no longer mark what is open or chosen, so the second test reads computed outline
 * styles instead.
 */
import { ThemeMode } from '@shared/settings'
import { startEntry } from '../editor/entryEditor'
import { expect, ORIGIN, test } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { seedEntries } from './seed'
import { sampleJournal } from './seed/sampleJournal'
import { items, viewer } from './viewsPage'

/**
 * The path of a view, and a selector for something that is there once its entries are drawn.
 */
const VIEWS = {
  '/calendar': '.calendarDay img',
  '/media': '.mediaTile',
  '/media/categories': '.album',
  '/atlas': '.pin',
  '/search': '.filterTile',
  '/search/results?query=lake': '[role=option]',
}

for (const [name, theme] of Object.entries({ light: ThemeMode.LIGHT, dark: ThemeMode.DARK })) {
  test(`the ${name} views pass an audit in the smallest window`, async ({ launch }) => {
    test.slow()
    const app = await launch({ settings: { theme, mainWindowWidth: 900, mainWindowHeight: 680 } })
    const { page } = app
    await page.getByText('No entries to display.').waitFor()
    expect(await accessibilityFaults(page)).toEqual([])

    await seedEntries(page, await sampleJournal(app.files))
    await items(page).first().click()
    await viewer(page).waitFor()
    expect(await accessibilityFaults(page)).toEqual([])

    for (const [path, content] of Object.entries(VIEWS)) {
      await page.goto(ORIGIN + path)
      await page.locator(content).first().waitFor()
      // A soft check lets the remaining views be audited too, and the path names the failing one.
      expect.soft(await accessibilityFaults(page), path).toEqual([])
    }
    expect(app.errors).toEqual([])
  })
}

test('where the system chooses the colours, a colour and what is open or chosen can still be told', async ({
  app,
  page,
}) => {
  await page.emulateMedia({ forcedColors: 'active' })
  await seedEntries(page, [
    { date: '2024-03-02', text: '<p>Open</p>' },
    { date: '2024-03-01', text: '<p>Closed</p>' },
  ])
  await items(page).filter({ hasText: 'Open' }).click()
  const frames = () =>
    items(page).evaluateAll((all) => all.map((item) => getComputedStyle(item).outlineStyle))
  // Sorted, since the point is that exactly one of the two rows is outlined, not which comes
  // first.
  await expect.poll(async () => (await frames()).toSorted()).toEqual(['none', 'solid'])

  await expect(page.getByRole('link', { name: 'Timeline' })).toHaveCSS('outline-style', 'double')
  await expect(page.getByRole('link', { name: 'Media' })).toHaveCSS('outline-style', 'none')

  const editor = await startEntry(app)
  await editor.choose('Sentiment', 'Neutral')
  await editor.button(/^Sentiment/).click()
  for (const [name, style] of Object.entries({ Neutral: /double|solid/, Satisfied: 'none' })) {
    const choice = page.getByRole('group', { name: 'Sentiment' }).getByRole('button', { name })
    await expect(choice.first()).toHaveCSS('outline-style', style)
  }
  await page.keyboard.press('Escape')
  await editor.button('Color').click()
  const swatches = page.getByRole('dialog', { name: 'Color' }).locator('.swatches button')
  await expect(swatches).toHaveCount(10)
  const colours = await swatches.evaluateAll((all) =>
    all.map((swatch) => getComputedStyle(swatch).backgroundColor),
  )
  // Ten different values show that the swatches keep their own colours; forced to a system colour,
  // they would fall together.
  expect(new Set(colours).size).toBe(10)
})
