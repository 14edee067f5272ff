/*
 * Times everyday actions in a running application, from the input event to the painted result.
 * Each action first brings the window to its starting point untimed, then hands the last control
 * to `press`, which sends the event and watches for a selector inside the page, so that no traffic
 * with the test process is counted. Actions expect the timeline that `openTimeline` shows. They
 * share the journal's `entries`, which must match the real number of entries, because it is part
 * of the selector that tells when the list is complete.
 */
import type { Locator } from '@playwright/test'
import type { App } from '../../e2e/harness/app'

/** A running application on a journal of so many entries. */
export interface Journal {
  app: App
  /**
   * Saving and deleting change this, so it is a running count and not the number first asked for.
   */
  entries: number
}

/** From the event to the first frame that shows what the selector describes. */
async function timeUntil([element, key, selector]: readonly [Element, string, string]) {
  // Defined in here because Playwright sends the function to the page as source, where nothing
  // else of this module exists.
  const frame = () => new Promise(requestAnimationFrame)
  const start = performance.now()
  // Dispatched by hand, the event runs its listeners before this call returns, so their work falls
  // within the measured time.
  element.dispatchEvent(
    key
      ? new KeyboardEvent('keydown', { key, bubbles: true })
      : new MouseEvent('click', { bubbles: true, cancelable: true }),
  )
  // The selector must not match beforehand, or the loop ends at once and hardly more than a frame
  // is measured. There is no time limit here: a result that never appears keeps the loop going.
  while (!document.querySelector(selector)) await frame()
  // Animation callbacks run before their frame is painted, so the next callback is the first sign
  // that the result has been on screen.
  await frame()
  return performance.now() - start
}

/**
 * With an empty `key` the control is clicked; otherwise it receives a keydown of that key.
 */
async function press({ app }: Journal, control: Locator, selector: string, key = '') {
  const element = await control.elementHandle()
  if (!element) throw new Error('There is nothing to press')
  return app.page.evaluate(timeUntil, [element, key, selector] as const)
}

const drawer = ({ app }: Journal) => app.page.getByRole('navigation')
const view = (journal: Journal, name: string) =>
  drawer(journal).getByRole('link', { name, exact: true })

const PIN = 'a[aria-label^="Entries: "]'
const ROW = '[role=option]'
const listOf = (entries: number) => `[aria-setsize="${entries}"]`

/** Shows the whole timeline, from which every action starts. */
export async function openTimeline(journal: Journal): Promise<void> {
  await journal.app.page.keyboard.press('Escape')
  await view(journal, 'Timeline').click()
  // Waits for a list of exactly the expected size, such as `[aria-setsize="24"]`, so a wrong
  // `entries` ends in a timeout.
  await journal.app.page.locator(listOf(journal.entries)).first().waitFor()
}

/**
 * Opens the menu but leaves its item unclicked, so the caller can decide whether that click is
 * timed.
 */
async function chooseJournal({ app }: Journal, name: string): Promise<Locator> {
  await app.page.getByRole('banner').locator('button[aria-haspopup=menu]').first().click()
  return app.page.getByRole('menuitemradio', { name })
}

/** What people do every day; each gives the milliseconds from the click to the painted result. */
export const ACTIONS: Record<string, (journal: Journal) => Promise<number>> = {
  async 'save a new entry'(journal) {
    const { page } = journal.app
    await page.getByRole('button', { name: 'New Entry' }).first().click()
    // The typed keys go to whatever has the focus, so the editor must have it first.
    await page.frameLocator('#editor').locator('.ProseMirror:focus').waitFor()
    await page.keyboard.type('A quiet evening')
    const done = page.getByRole('button', { name: 'Done', exact: true, disabled: false })
    await done.waitFor()
    // Raised before the selector is built: from 24 entries, the wait is for a list of 25.
    return press(journal, done, listOf(++journal.entries))
  },
  async 'delete an entry'(journal) {
    const { page } = journal.app
    await page.getByRole('option').first().click()
    await page.getByRole('listbox').press('Delete')
    const confirm = page.getByRole('button', { name: 'Delete Forever' })
    // Lowered in the same way, so a save and a delete together leave the journal at its former
    // size.
    return press(journal, confirm, listOf(--journal.entries))
  },
  'open the atlas': (journal) => press(journal, view(journal, 'Atlas'), PIN),
  async 'open an area of the atlas'(journal) {
    await view(journal, 'Atlas').click()
    const pin = journal.app.page.locator(PIN).first()
    await pin.waitFor()
    return press(journal, pin, ROW)
  },
  'choose a common tag': (journal) =>
    press(journal, drawer(journal).getByText('tag 0', { exact: true }), `[aria-busy] ${ROW}`),
  'choose Starred': (journal) =>
    press(journal, drawer(journal).getByText('Starred'), `[aria-busy] ${ROW}`),
  'open the search page': (journal) =>
    press(journal, journal.app.page.getByPlaceholder('Search'), '.filterTile'),
  async 'search for a word'(journal) {
    const field = journal.app.page.getByPlaceholder('Search')
    await field.click()
    await field.fill('morning')
    // Typing the word is preparation; the time runs from Enter.
    return press(journal, field, ROW, 'Enter')
  },
  async 'switch to the journal'(journal) {
    await (await chooseJournal(journal, 'Second')).click()
    // The empty journal must be on view first. Rows left over from the full one would match ROW
    // before the switch back had done anything.
    await journal.app.page.locator('.vacancy').waitFor()
    return press(journal, await chooseJournal(journal, 'Local'), ROW)
  },
}
