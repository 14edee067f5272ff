// The way through every screen that needs no account. It can be walked in any language.
import { expect } from '@playwright/test'
import { ORIGIN } from '../harness'
import { items, viewer, viewerText } from '../views/viewsPage'
import { closeTopmost, control, enter, lookInto, type Tour } from './tourSteps'

const ENTRY = '[role=option]'
/**
 * Without an account, the coach pages have finished loading once they show this alert.
 */
const UNREACHABLE = 'main [role=alert]'

/** Each address, with something that is there once its page has loaded. */
export const PAGES = {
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
  '/no/such/page': ENTRY,
}

/**
 * Expects a first start, with the onboarding on screen, and leaves an empty journal.
 */
export async function tourOnboarding(tour: Tour): Promise<void> {
  const { page, named, stop } = tour
  const step = page.locator('.onboarding').getByRole('progressbar')
  // Without an account, the step that creates a drive is passed over.
  for (const [number, onward] of [[1], [2], [3], [4], [5, named('Later')], [8]] as const) {
    // The accessible name tells when the next step has come: after "5 / 8", the button "Later"
    // leads straight to "8 / 8". Steps without a text of their own have no name to filter by, so
    // the last button of the layout is taken.
    await expect(step).toHaveAccessibleName(`${number} / 8`)
    await stop(`onboarding ${number}`)
    await page.locator('.stepLayout').getByRole('button', { name: onward }).last().click()
  }
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await stop('empty journal')
}

/**
 * Needs the sample journal: the throwback, the entry "First light" and the contents that PAGES
 * waits for come from it.
 */
export async function tourPages(tour: Tour): Promise<void> {
  const { page, named, stop } = tour
  await lookInto(tour, 'throwback', page.locator('.shortcut.cover'))
  await items(page).filter({ hasText: 'First light' }).click()
  await lookInto(
    tour,
    'photo',
    page.locator('.mediaStage').getByRole('button', { name: named('View') }),
  )

  // The calendar's address for today is made with the Swedish locale because that writes dates as
  // 2026-03-14.
  for (const [path, content] of Object.entries(PAGES)) {
    // Loads the window anew for each address, so a page also has to work as the first one opened.
    await page.goto(ORIGIN + path)
    await expect(page.locator(content).first(), path).toBeVisible()
    await stop(path)
  }
}

async function tourFormats(tour: Tour): Promise<void> {
  const { page, named } = tour
  const toolbar = page.locator('.editorToolbar')
  const tool = (name: string) => toolbar.getByRole('button', { name: named(name) })
  await lookInto(tour, 'styles', toolbar.locator('.styleButton'))
  await lookInto(tour, 'colour', tool('Color'))
  // The items are found by icon, which is the same in every language.
  for (const icon of ['link-variant', 'image-outline', 'table']) {
    await tool('Insert').click()
    await page.getByRole('menuitem').locator(`.mdi-${icon}`).click()
    // closeTopmost counts the open overlays and expects one fewer afterwards. A menu that is still
    // fading would be counted as well, and the expected number would not come.
    await expect(page.getByRole('menu')).toHaveCount(0)
    await expect(page.locator('.v-dialog form input').first()).toBeFocused()
    await tour.stop(`insert ${icon}`)
    await closeTopmost(tour)
    // The editor's own dialog is the one that remains.
    await expect(page.getByRole('dialog')).toHaveCount(1)
  }
}

/**
 * Needs the editor to be open and a microphone and camera, which the launch option fakeMedia
 * provides. It leaves a photo in the entry.
 */
async function tourRecorders(tour: Tour): Promise<void> {
  const { page, named, stop } = tour
  const media = page.locator('.detailsBar').getByRole('button', { name: named('Media') })

  await media.click()
  await control(tour, 'Record Audio Note').click()
  // The button can be pressed once the microphone is ready, so the stop shows the finished dialog.
  await expect(control(tour, 'Start audio recording')).toBeEnabled()
  await stop('microphone')
  await closeTopmost(tour)
  await expect(page.getByRole('dialog')).toHaveCount(1)

  // The media menu itself gets its stop here, on the second opening. The first one went straight
  // on to the microphone.
  await enter(tour, 'media', media)
  await control(tour, 'Take Photo / Video').click()
  const shutter = page.locator('button:has(.mdi-camera)')
  await expect(shutter).toBeEnabled()
  await stop('camera')
  await shutter.click()
  await expect(control(tour, 'Retake')).toBeVisible()
  await stop('photo taken')
  await control(tour, 'Use Photo').click()
  // An image that has not loaded has a natural height of 0, so this waits until the taken photo is
  // really shown in the strip.
  await expect(page.locator('.mediaStrip img[src*="editor/"]')).toHaveJSProperty(
    'naturalHeight',
    320,
  )
  await expect(page.getByRole('dialog')).toHaveCount(1)
}

/**
 * Walks from the timeline into the editor and back. The order matters inside the editor:
 * tourRecorders adds a photo, so there is a change to ask about when "Close" is tried later.
 */
export async function tourWriting(tour: Tour): Promise<void> {
  const { page, named, stop } = tour
  await items(page).filter({ hasText: 'First light' }).click()
  await expect(viewerText(page)).toContainText('First light')
  await stop('timeline')
  await lookInto(tour, 'entry menu', viewer(page).getByRole('button', { name: named('View more') }))

  await viewer(page)
    .getByRole('button', { name: named('Editor') })
    .click()
  // The text lives in a frame and takes the focus once the editor is ready for the stops that
  // follow.
  await expect(page.frameLocator('#editor').locator('.ProseMirror')).toBeFocused()
  await stop('editor')
  const editor = page.getByRole('dialog', { name: named('Editor') })
  await lookInto(tour, 'date', editor.getByTitle(named('Change Date & Time')))
  for (const name of ['Location', 'Tags', 'Sentiment', 'Activity']) {
    await lookInto(tour, name, editor.getByRole('button', { name: named(name) }).last())
  }
  await tourFormats(tour)
  await tourRecorders(tour)
  // lookInto leaves through "Close" or "Cancel", so neither this question nor the next is answered
  // with yes, and the editor stays open for "Done".
  await lookInto(tour, 'delete', editor.getByRole('button', { name: named('Delete') }))
  await lookInto(tour, 'unsaved changes', editor.getByRole('button', { name: named('Close') }))
  await editor.getByRole('button', { name: named('Done') }).click()
  await expect(page.locator('#editor')).toHaveCount(0)
}

/**
 * Expects the settings to be open and has to come last, as it leaves the application locked.
 */
async function tourLock(tour: Tour): Promise<void> {
  const { page, named, stop } = tour
  await page.getByRole('tab', { name: named('Security') }).click()
  await enter(tour, 'new passcode', control(tour, 'Add Passcode'))
  await expect(page.getByLabel(named('New Passcode'))).toBeFocused()
  await page.keyboard.type('1234')
  await page.getByLabel(named('Confirm Passcode')).fill('1234')
  await page.keyboard.press('Enter')
  // Shows that the passcode has been saved. A reload before that might not lock the window.
  await expect(control(tour, 'Change Passcode')).toBeEnabled()

  await page.reload()
  // Differs from the 1234 set above, so that the refusal appears.
  await page.locator('.passcodeForm input').fill('4321')
  await page.keyboard.press('Enter')
  await expect(page.getByText(named('Incorrect passcode.'))).toBeVisible()
  await stop('lock')
  // Opens the question only. Nothing is reset.
  await page.getByRole('button', { name: named('Reset') }).click()
  await expect(page.getByRole('button', { name: named('Cancel') })).toBeVisible()
  await stop('reset')
}

export async function tourSettings(tour: Tour): Promise<void> {
  const { page, named, stop } = tour
  const drawer = page.getByRole('navigation')
  await lookInto(tour, 'sign-in', drawer.getByRole('button', { name: named('Cloud Services') }))
  await lookInto(tour, 'messaging', drawer.locator('.mdi-whatsapp'))

  await drawer.getByRole('button', { name: named('Settings') }).click()
  // A locator is looked up again at each use, so this stands for whichever tab is shown at the
  // time.
  const shownTab = page.locator('.tabContent:visible')
  for (const tab of ['General', 'Account', 'Security', 'Help', 'Data']) {
    await page.getByRole('tab', { name: named(tab) }).click()
    await expect(page.getByRole('tab', { name: named(tab), selected: true })).toBeVisible()
    // While two tabs overlap, the list of panes below could come from the wrong one, as all() does
    // not wait.
    await expect(shownTab).toHaveCount(1)
    await stop(tab)
    const panes = await shownTab
      .locator('.navigation')
      .getByRole('button', { disabled: false })
      .all()
    // The first pane is already open when the tab is, and had its stop above: of three panes, two
    // are clicked. Under "Data" none is.
    for (const pane of tab === 'Data' ? [] : panes.slice(1)) {
      await pane.click()
      await stop(`${tab}, ${await pane.innerText()}`)
    }
    if (tab === 'Help') await lookInto(tour, 'live chat', control(tour, 'Live Chat'))
  }
  // "Data" is the last tab of the loop and still open here, which is where the export is found.
  await lookInto(tour, 'export', shownTab.getByRole('button', { name: named('Export to PDF') }))
  await tourLock(tour)
}
