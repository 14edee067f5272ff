import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { copyFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { signIn } from '../accounts/signedIn'
import { photoFromParis, writeEntry } from '../editor/entryEditor'
import { layoutCounter } from '../harness/layouts'
import { withoutTags } from '../resilience/journalContents'
import { expect, test } from '../standins'
import { Device, syncInTurn } from './device'
import { addJournal } from './journal'

/**
 * An uncommon width, by which the photo can be told from other pictures in the window.
 */
const PHOTO_WIDTH = 321

/** The widths of the pictures that the window has loaded from the media store. */
function pictureWidths(page: Page): Promise<number[]> {
  const pictures = page.locator('img[src^="rideva-files:"]')
  return pictures.evaluateAll((images: HTMLImageElement[]) =>
    images.map((image) => image.naturalWidth),
  )
}

for (const [kind, name] of [
  ['drive', 'Google Drive'],
  ['self', 'Self-hosted drive'],
] as const) {
  test(`${name}: an entry arrives with its photo, and its star goes back`, async ({
    app,
    page,
    standIns,
  }) => {
    const journal = addJournal(standIns, kind)
    // For a kind without a drive, the limit lands on a throwaway object and changes nothing.
    Object.assign(journal.drive ?? {}, { listedTextLimit: 0 })
    const other = await Device.link(journal)
    const create = { width: PHOTO_WIDTH, height: 200, channels: 3, background: 'teal' } as const
    other.media.picked.set('lake.jpg', await sharp({ create }).jpeg().toBuffer())
    // Fifty repeats put the closing words far from the start, so that finding them shows that the
    // whole text came and not just its beginning.
    await other.write(`<p>A day at the lake${' and on'.repeat(50)}</p><p>The end</p>`, {
      added: ['lake.jpg'],
    })
    await syncInTurn(other)

    await signIn(page, journal.user)
    const log = () => readFileSync(join(app.userData, 'logFiles/sync.txt'), 'utf8')
    // Reading throws while the log does not exist yet; toPass catches that and tries again.
    await expect(() => expect(log()).toContain(`${name}: Finished without errors`)).toPass()
    await expect.poll(() => pictureWidths(page)).toContain(PHOTO_WIDTH)

    await page.getByText('A day at the lake').first().click()
    await expect(page.frameLocator('iframe').first().getByText('The end')).toBeAttached()
    await page.getByRole('button', { name: 'Starred', pressed: false }).last().click()
    await expect
      .poll(() => other.sync().then(() => other.only()))
      .toMatchObject({ favourite: true })
    expect(app.errors).toEqual([])
  })
}

test('an entry that is saved during a run is sent after it', async ({ app, page, standIns }) => {
  const journal = addJournal(standIns, 'sync')
  await signIn(page, journal.user)
  const pull = standIns.faults.stall(journal.calls.changes)
  await writeEntry(app, 'First')
  // The run now hangs in its request for changes, so the next entry is saved in the middle of it.
  await pull.reached
  await writeEntry(app, 'Meanwhile')
  pull.release()
  // What was written before the run read the journal goes side by side.
  const texts = () => journal.stored().map(({ text }) => withoutTags(text))
  await expect.poll(() => texts().toSorted()).toEqual(['First', 'Meanwhile'])
})

test('a text that is saved while photos travel overtakes the others', async ({
  app,
  page,
  standIns,
}) => {
  const journal = addJournal(standIns, 'self')
  await signIn(page, journal.user)
  const photo = await photoFromParis(app.files)
  const media = await Promise.all(
    [1, 2, 3].map(async (number) => {
      const copy = join(app.files, `${number}.jpg`)
      await copyFile(photo, copy)
      return copy
    }),
  )
  // One stall for each photo, so that they can be let go one by one.
  const [first, second, third] = media.map(() => standIns.faults.stall(journal.calls.writeFile))
  await writeEntry(app, 'Album', { media })
  await Promise.all([first!.reached, second!.reached])
  // Listened for before the entry is written, since a message logged earlier than the listener
  // would be missed.
  const isHeard = page.waitForEvent('console', (message) => message.text().includes('Already'))
  await writeEntry(app, 'Meanwhile')
  await isHeard
  first!.release()
  second!.release()
  const texts = () => journal.stored().map(({ text }) => withoutTags(text))
  // The third photo has not been released yet, so the text cannot have waited for the whole album.
  await expect.poll(texts).toContain('Meanwhile')
  third!.release()
  await expect.poll(() => journal.drive?.files.size).toBe(3)
})

for (const kind of ['sync', 'drive'] as const) {
  test(`${kind}: a film goes in pieces`, async ({ app, page, standIns }) => {
    const journal = addJournal(standIns, kind)
    await signIn(page, journal.user)
    const film = join(app.files, 'film.mp4')
    // Random bytes make a mix-up show: swapped or repeated pieces would not equal the film.
    const bytes = randomBytes(18_000_000)
    await writeFile(film, bytes)
    await writeEntry(app, 'Wedding', { media: [film] })
    // One kind keeps its files in a drive and the other in a folder; whichever exists is read.
    const stored = () => [...(journal.drive?.files.all() ?? journal.folder?.files() ?? [])]
    const hasArrived = () => stored().some((file) => file.bytes?.equals(bytes))
    await expect.poll(hasArrived, { timeout: 60_000 }).toBe(true)
    // The film has 18 million bytes, so a largest body under 10 million proves at least two
    // pieces.
    const sizes = standIns.server.requests.map(({ body }) => body.length)
    expect(Math.max(...sizes)).toBeLessThan(10_000_000)
  })
}

test('self: a large film ends no window', async ({ app, page, standIns }) => {
  const journal = addJournal(standIns, 'self')
  await signIn(page, journal.user)
  const film = join(app.files, 'film.mp4')
  // In a message between the browser and the host, each zero is written with six letters.
  const bytes = Buffer.alloc(100_000_000)
  await writeFile(film, bytes)
  await writeEntry(app, 'Wedding', { media: [film] })
  const hasArrived = () => journal.drive?.files.all().some((file) => file.bytes.equals(bytes))
  await expect.poll(hasArrived, { timeout: 120_000 }).toBe(true)
})

test('a run that finds no room on the disk says so', async ({ page, standIns }) => {
  const journal = addJournal(standIns, 'sync')
  const pull = standIns.faults.stall(journal.calls.changes)
  await signIn(page, journal.user)
  await pull.reached
  // The run writes to the database from the worker, so put is replaced there and not in the page.
  // The run is held until this is done, or it might write before.
  await page.workers()[0]!.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('No room', 'QuotaExceededError')
    }
  })
  pull.release()
  await expect(page.getByText('It may be full or read-only.')).toBeVisible()
})

test('a journal that waits for its first sync is not said to be empty', async ({
  page,
  standIns,
}) => {
  const journal = addJournal(standIns, 'sync')
  standIns.sync.addDrive(journal.user, 'Second')
  const pull = standIns.faults.stall(journal.calls.changes)
  await signIn(page, journal.user)
  await pull.reached
  await page.getByRole('banner').locator('button[aria-haspopup=menu]').first().click()
  await page.getByRole('menuitemradio', { name: 'Second' }).click()
  const list = page.getByRole('main')
  // The list is empty in both states; the wording must tell whether the first sync is over.
  await expect(list.getByText('Syncing')).toBeVisible()
  pull.release()
  await expect(list.getByText('No entries to display')).toBeVisible()
})

test('a run that waits for its server leaves the window its time', async ({ page, standIns }) => {
  const journal = addJournal(standIns, 'sync')
  const pull = standIns.faults.stall(journal.calls.changes)
  await signIn(page, journal.user)
  await pull.reached
  await expect(page.getByRole('navigation').getByText('Syncing')).toBeVisible()

  const countLayouts = await layoutCounter(page)
  // Counts the layouts that happen during 20 animation frames, as the difference between two
  // readings of a running total.
  async function layoutsInFrames() {
    const before = await countLayouts()
    await page.evaluate(async () => {
      for (let frame = 0; frame < 20; frame++) await new Promise(requestAnimationFrame)
    })
    return (await countLayouts()) - before
  }
  // Polled because the window may still be settling after the label appears; one quiet stretch of
  // 20 frames is enough.
  await expect.poll(layoutsInFrames).toBe(0)
  pull.release()
})
