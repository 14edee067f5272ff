import { ThemeMode } from '@shared/settings'
import { expect, ORIGIN, test } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { seedEntries } from './seed'
import { sampleJournal } from './seed/sampleJournal'
import { items, viewer } from './viewsPage'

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
      expect.soft(await accessibilityFaults(page), path).toEqual([])
    }
    expect(app.errors).toEqual([])
  })
}
