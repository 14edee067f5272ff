/*
 * Takes the entries of one day out of the app by ZIP, Word and print, and compares them with the
 * viewer or, after an import into a second app, with the stored rows. The seeded entries come from
 * writers in five time zones, and the words that the viewer shows of them are the measure for Word
 * and print. Those two are reduced to one text per page, while the ZIP is judged by rows and by
 * digests of the pictures.
 */
import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { readMemberText, withZipMembers } from '@host/files/zipArchive'
import { fetchableAddress, mediaAddress } from '@shared/fileAddresses'
import type { EntryV1, MediaFileV1, TagWordV1 } from '@shared/journal/records'
import type { Page } from '@playwright/test'
import { expect, test, type App } from '../harness'
import { seedEntries, type SeedEntry } from '../views/seed'
import { paintLandscape } from '../views/seed/landscapes'
import { item, viewer, viewerText } from '../views/viewsPage'
import { chooseImport, openItem, rowsOf, watchNotices } from './dataTab'

// In January this zone is eight hours behind UTC. Kiwi's 19:00Z on January 1 is 08:00 on January 2
// in Auckland but 11:00 on January 1 here, so a choice by the app's own zone would miss it.
test.use({ appOptions: { env: { TZ: 'America/Los_Angeles' } } })

const EVERY_DETAIL = {
  address: 'Lake <Bohinj>',
  location: { lat: 46.28, lng: 13.86 },
  weather: { id: 800, icon: '01d', degreeC: -4, description: 'Clear & cold', place: 'Bohinj' },
  music: { artist: 'Mira', title: 'Larches' },
  sentiment: 1.75,
  activity: 3,
  tags: ['hiking', 'weekend'],
  favourite: true,
}

/** Each lies on January 2, 2024 by the clocks of its writer, and most on another day elsewhere. */
const ENTRIES: (SeedEntry & { mark: string })[] = [
  {
    mark: 'Kiwi',
    date: '2024-01-01T19:00Z',
    timezone: 'Pacific/Auckland',
    text: '<p>Kiwi 10<sup>5</sup> H<sub>2</sub>O <em>light</em> &amp; frost</p>',
    ...EVERY_DETAIL,
  },
  {
    mark: 'Yak',
    date: '2024-01-01T18:20Z',
    timezone: 'Asia/Kathmandu',
    type: 'markdown',
    text: '# Yak\n\nDear <husband>, List<String> and a<b then b>a\n\n- eins\n- [x] zwei',
    ...EVERY_DETAIL,
  },
  {
    mark: 'Surf',
    date: '2024-01-03T09:59Z',
    timezone: 'Pacific/Honolulu',
    type: 'markdown',
    text: 'Surf *late* 🌄 Grüße 2 * 3 * 4',
  },
  {
    mark: 'Palm',
    date: '2024-01-02T08:00Z',
    timezone: 'America/Los_Angeles',
    text: '<ul class="task"><li data-checked="true">Palm</li></ul><table><tr><td>x</td></tr></table>',
  },
  { mark: 'Meridian', date: '2024-01-02T00:00Z', timezone: 'UTC', text: '<p>Meridian</p>' },
]

/**
 * Both would slip in by the wrong clock: the first is already January 2 in Auckland, and the
 * second is 04:00 on January 2 in Los Angeles but 01:00 on January 3 for its writer.
 */
const OTHER_DAYS = [
  { date: '2024-01-01T22:00Z', timezone: 'America/Los_Angeles', text: '<p>The day before</p>' },
  { date: '2024-01-02T12:00Z', timezone: 'Pacific/Auckland', text: '<p>The day after</p>' },
]

/** Without what only a screen or a sheet of paper adds, such as the signs before list items. */
const wordsOf = (text: string) => text.match(/[^\s·•☑☐]+/gu) ?? []

async function exportDay(app: App, name: string, target?: string): Promise<void> {
  // The answer to the system's file dialog has to be ready before the export asks for it. The
  // print export passes no target.
  if (target) await app.answerDialog(target)
  const dialog = await openItem(app.page, name)
  const dates = dialog.getByRole('textbox', { name: 'Journal Entry Dates' })
  await dates.fill('01/02/2024')
  await dialog.getByRole('button', { name: 'Next' }).click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })
}

/** The words that the viewer shows of each entry, with its date and its other details. */
async function readInViewer(page: Page): Promise<Map<string, string[]>> {
  const shown = new Map<string, string[]>()
  for (const { mark } of ENTRIES) {
    await item(page, mark).click()
    // Without this wait, the details read below could still be those of the entry before.
    await expect(viewerText(page)).toContainText(mark)
    const texts = [
      viewer(page).getByRole('heading', { level: 2 }),
      viewer(page).locator('header p'),
      ...(await viewer(page).locator('.metadata, footer').all()),
      viewerText(page),
    ].map((part) => part.innerText())
    // What is kept here is later demanded of both Word and print, so a bare weekday such as
    // Tuesday is left out.
    const weekday = /^(?:Mon|Tues|Wednes|Thurs|Fri|Satur|Sun)day$/
    shown.set(
      mark,
      wordsOf((await Promise.all(texts)).join(' ')).filter((it) => !weekday.test(it)),
    )
  }
  return shown
}

const PAGE_END = '¶'

/** The text of each page, with blanks where a paragraph ends. */
function pagesOfWordFile(path: string): Promise<string[]> {
  return withZipMembers(path, async (members) => {
    // The mark takes the place of the paragraph's end, so the words that follow the layout stay on
    // their own page. The layout of the last page stands outside any paragraph and adds no mark:
    // five pages have four marks.
    const body = await readMemberText(members.find(({ name }) => name === 'word/document.xml')!)
    // The last paragraph of a page holds, before its words, how the page is laid out.
    const text = body
      .replace(/<w:sectPr[ >]([^]*?)<\/w:p>/g, `<$1${PAGE_END}`)
      .replace(/<\/w:p>|<w:br\/>/g, ' ')
      .replace(/<[^>]*>/g, '')
    // Decoding waits until the tags are gone, or Yak's husband in angle brackets would be stripped
    // as a tag. The ampersand comes last, so that an escaped ampersand before "lt;" does not end
    // up as a bracket.
    return text
      .replaceAll('&lt;', '<')
      .replaceAll('&gt;', '>')
      .replaceAll('&amp;', '&')
      .split(PAGE_END)
  })
}

/** What the frame shows when it opens the system's print dialog. */
async function printedPages(page: Page, print: () => Promise<void>): Promise<string[]> {
  // An init script also runs in frames that are created later, which is why it goes in before the
  // export. The breaks get their mark before the text is read, and the result is put on the parent
  // window, where the evaluation below looks for it.
  await page.addInitScript((mark) => {
    window.print = () => {
      for (const end of document.querySelectorAll('.pageBreak')) end.textContent = mark
      Object.assign(window.parent, { printed: document.body.innerText })
    }
  }, PAGE_END)
  await print()
  const text: string = await page.evaluate(() => Reflect.get(window, 'printed'))
  return text.split(PAGE_END)
}

const digestOf = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')

function storedDigest(page: Page, { name }: MediaFileV1): Promise<string> {
  const address = mediaAddress({ table: 'mediaFilesV1', linkedAccountId: '', name, incoming: true })
  return page.evaluate(
    async (url) => {
      // Two digits per byte: 10 gives 0a, as in Node's hex, so the two digests can be compared.
      const digest = await crypto.subtle.digest('SHA-256', await (await fetch(url)).arrayBuffer())
      return [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('')
    },
    fetchableAddress(address, new URL(page.url())),
  )
}

/** The day's entries without what an import gives anew: ids and the time of the last change. */
async function dayOf(page: Page) {
  const entries = await rowsOf<EntryV1>(page, 'entriesV1')
  const tags = await rowsOf<TagWordV1>(page, 'tagWordsV1')
  const files = await rowsOf<MediaFileV1>(page, 'mediaFilesV1')
  return Promise.all(
    entries
      .filter(({ dayToken }) => dayToken === 2)
      .map(async ({ jId, tagWordIds, ...fields }) => {
        const own = files.filter((file) => file.jId === jId)
        return {
          ...fields,
          dateModified: undefined,
          tags: tagWordIds.map((id) => tags.find((tag) => tag.id === id)?.titleLower),
          media: await Promise.all(own.map((file) => storedDigest(page, file))),
        }
      }),
  )
}

test('a day comes out of ZIP, Word and print with the words and dates of the viewer', async ({
  app,
  page,
  launch,
}) => {
  test.slow()
  const media = [await paintLandscape(app.files, 'dawn'), await paintLandscape(app.files, 'alps')]
  const entries = ENTRIES.map(({ mark, ...entry }) => ({
    ...entry,
    media: mark === 'Kiwi' ? media : [],
  }))
  await seedEntries(page, [...entries, ...OTHER_DAYS])
  const shown = await readInViewer(page)
  // The order goes by the writers' clocks: 00:00, 00:00, 00:05, 08:00 and 23:59, and the tie goes
  // to the earlier instant. By instants alone, Yak would come first.
  const order = ['Meridian', 'Palm', 'Yak', 'Kiwi', 'Surf']

  const [word, archive] = [join(app.files, 'day.docx'), join(app.files, 'day.zip')]
  const printed = await printedPages(page, () => exportDay(app, 'Export to PDF'))
  await exportDay(app, 'Export to DOCX', word)
  for (const pages of [printed, await pagesOfWordFile(word)]) {
    expect(pages).toEqual(order.map((mark) => expect.stringContaining(mark)))
    for (const [index, mark] of order.entries()) {
      // Further words and another order are accepted, but a word that is missing from the entry's
      // own page is not.
      expect(wordsOf(pages[index]!)).toEqual(expect.arrayContaining(shown.get(mark)!))
    }
  }

  await exportDay(app, 'Export to ZIP', archive)
  // Tokyo is neither the first app's zone nor that of a writer, so an import that leaned on the
  // machine's clock could not go unnoticed.
  const other = await launch({ env: { TZ: 'Asia/Tokyo' } })
  const notices = await watchNotices(other.page)
  const { confirm } = await chooseImport(other, 'day.zip', await readFile(archive))
  await confirm.click()
  await notices.expectShown('File successfully imported.')
  const copy = await dayOf(other.page)
  expect(copy).toEqual(await dayOf(page))
  const originals = await Promise.all(media.map((path) => readFile(path)))
  expect(copy.flatMap((entry) => entry.media)).toEqual(originals.map(digestOf))
})
