// The way through every screen that needs no account. It can be walked in any language.
import { expect, type Locator, type Page } from '@playwright/test'
import { ORIGIN } from '../harness'
import { items, viewer, viewerText } from '../views/viewsPage'
import type { Wording } from './wording'

export interface Tour {
  page: Page
  named: Wording
  /** Called with each screen once it is shown. */
  stop: (name: string) => Promise<void>
}

const ENTRY = '[role=option]'
const UNREACHABLE = 'main [role=alert]'

/** Each address, with something that is there once its page has loaded. */
const PAGES = {
  '/calendar': '.calendarDay img',
  [`/calendar/${new Date().toLocaleDateString('sv')}`]: ENTRY,
  '/media': '.mediaTile',
  '/media/categories': '.album',
  '/media/categories/photo': '.mediaTile',
  '/atlas': '.pin',
  '/atlas/-80,-170,80,170': ENTRY,
  '/search': '.filterTile',
  '/search/results?query=lake': ENTRY,
  '/search/fileResults?type=image': '.mediaTile',
  '/coach': UNREACHABLE,
  '/coach/programs': UNREACHABLE,
  '/coach/programs/unknown': UNREACHABLE,
  '/coach/templates': UNREACHABLE,
  '/coach/templates/unknown': UNREACHABLE,
  '/zedazev': 'main :is(textarea, input):visible',
  '/zuzo': 'main button:visible',
}

const overlays = (page: Page) => page.locator('.v-overlay--active:is(.v-dialog, .v-menu)')

/** Stops at the dialog or menu that a control opens, and closes it again. */
async function lookInto({ page, named, stop }: Tour, name: string, control: Locator) {
  const before = await overlays(page).count()
  await control.click()
  await expect(overlays(page)).toHaveCount(before + 1)
  await stop(name)
  const close = overlays(page)
    .last()
    .getByRole('button', { name: named('Close', 'Cancel') })
  if ((await close.count()) > 0) await close.first().click()
  else await page.keyboard.press('Escape')
  await expect(overlays(page)).toHaveCount(before)
}

export async function tourPages({ page, stop }: Tour): Promise<void> {
  for (const [path, content] of Object.entries(PAGES)) {
    await page.goto(ORIGIN + path)
    await expect(page.locator(content).first(), path).toBeVisible()
    await stop(path)
  }
}

export async function tourWriting(tour: Tour): Promise<void> {
  const { page, named, stop } = tour
  await items(page).filter({ hasText: 'First light' }).click()
  await expect(viewerText(page)).toContainText('First light')
  await stop('timeline')
  await lookInto(tour, 'entry menu', viewer(page).getByRole('button', { name: named('View more') }))

  await viewer(page)
    .getByRole('button', { name: named('Editor') })
    .click()
  await expect(page.frameLocator('#editor').locator('.ProseMirror')).toBeFocused()
  await stop('editor')
  const editor = page.getByRole('dialog', { name: named('Editor') })
  await lookInto(tour, 'date', editor.getByTitle(named('Change Date & Time')))
  for (const name of ['Location', 'Tags', 'Sentiment', 'Activity', 'Media']) {
    await lookInto(tour, name, editor.getByRole('button', { name: named(name) }).last())
  }
  await editor.getByRole('button', { name: named('Done') }).click()
  await expect(page.locator('#editor')).toHaveCount(0)
}

export async function tourSettings(tour: Tour): Promise<void> {
  const { page, named, stop } = tour
  const drawer = page.getByRole('navigation')
  await lookInto(tour, 'sign-in', drawer.getByRole('button', { name: named('Cloud Services') }))
  await lookInto(tour, 'messaging', drawer.locator('.mdi-whatsapp'))

  await drawer.getByRole('button', { name: named('Settings') }).click()
  const shownTab = page.locator('.tabContent:visible')
  for (const tab of ['General', 'Account', 'Security', 'Help', 'Data']) {
    await page.getByRole('tab', { name: named(tab) }).click()
    await expect(page.getByRole('tab', { name: named(tab), selected: true })).toBeVisible()
    await expect(shownTab).toHaveCount(1)
    await stop(tab)
    const panes = await shownTab
      .locator('.navigation')
      .getByRole('button', { disabled: false })
      .all()
    for (const pane of tab === 'Data' ? [] : panes.slice(1)) {
      await pane.click()
      await stop(`${tab}, ${await pane.innerText()}`)
    }
  }
  await lookInto(tour, 'export', shownTab.getByRole('button', { name: named('Export to PDF') }))
}
