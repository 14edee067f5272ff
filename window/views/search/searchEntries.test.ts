/*
 * Checks the search of a journal from the wording of one text up to whole answers. The phrase
 * tests call `phraseFinder` directly; the others save entries into an in-memory IndexedDB and
 * search them with conditions written as in an address. The last two compare the shortcuts, the
 * early matches and `searchAgain`, with what a whole search gives.
 */
import 'fake-indexeddb/auto'
import type { EntryInput } from '@shared/journal/records'
import { createMediaStore } from '@shared/journal/mediaStore'
import { saveEntryV1, setFavouriteV1 } from '@shared/journal/v1/entries'
import { saveEntryV2 } from '@shared/journal/v2/entries'
import { db, deleteDatabases } from '@window/services/database'
import { beforeEach, expect, test } from 'vitest'
import type { LocationQuery } from 'vue-router'
import { phraseFinder } from './plainText'
import { parseCriteria, searchAgain, searchEntries } from './searchEntries'

const files = createMediaStore(async () => true)
/**
 * A day of January 2024 and the text "Tea", unless `fields` says otherwise; so a search for "tea"
 * finds each entry that was given no text of its own.
 */
const on = (day: number, fields: Partial<EntryInput> = {}): EntryInput => ({
  entryDate: new Date(Date.UTC(2024, 0, day)),
  text: '<p>Tea</p>',
  type: 'html',
  tags: [],
  ...fields,
})
const search = (journal: string, query: LocationQuery) =>
  searchEntries(journal, parseCriteria(query))

// The tests compare whole answers and read the keys of all stored tags, so an entry left by an
// earlier test would upset them.
beforeEach(deleteDatabases)

// Each row holds the type, the text, the phrase and whether it is found. Case, accents, ligatures
// and invisible characters make no difference, and markup inside a word does not split it, while
// separate paragraphs count as separate words. Names of tags, attributes, comments and link
// targets are not found. The voicing mark that tells ガ from カ does count.
test.each([
  ['html', '<p>ÉCOLE d’été</p>', 'école', true],
  ['html', '<p>cafe\u0301 in İstanbul</p>', 'CAFÉ in istanbul', true],
  ['html', '<p>ISPARTA</p>', 'ısparta', true],
  ['html', '<p>Un café à Łódź, don’t “ask”</p>', 'cafe a', true],
  ['html', '<p>Un café à Łódź, don’t “ask”</p>', 'don\'t "ask"', true],
  ['html', '<p>cafe</p>', 'café', true],
  ['html', '<p>Straße in Łódź, Ærø</p>', 'STRASSE in lodz, aero', true],
  ['html', '<p>STRASSE</p>', 'straße', true],
  ['html', '<p>Donau&shy;dampf\u200bschiff, ﬁnd</p>', 'donaudampfschiff, find', true],
  ['html', '<p>اَلْعَرَبِيَّةُ وَالسَّلَامُ</p>', 'العربية والسلام', true],
  ['html', '<p>שָׁלוֹם</p>', 'שלום', true],
  ['html', '<p>ガラス</p>', 'カラス', false],
  ['html', '<p>un<b>believ</b>able</p>', 'unbelievable', true],
  ['html', '<p>fish &amp; chips&nbsp;caf&eacute;</p>', 'fish & chips café', true],
  ['html', '<p>1 &lt;b&gt; 2 (a+b)?</p>', '<b> 2 (a+b)?', true],
  ['html', '<p>one</p><p>two</p>', 'one two', true],
  ['html', '<p>one</p><p>two</p>', 'onetwo', false],
  ['html', '<p><strong class="x">a</strong> &amp;</p>', 'strong', false],
  ['html', '<p>&amp;</p>', 'amp', false],
  ['html', '<a title="a > secret" href="https://x.test">a</a><!-- secret -->', 'secret', false],
  ['html', '<p>abc</p>', 'a.c', false],
  ['html', '<ol start="5"><li><ol start="3"><li>2021 a</li></ol></li></ol>', '5. 3. 2021 a', true],
  ['markdown', 'a\n5. 3. 2021 b', '5. 3. 2021', true],
  ['markdown', '# A **bold** _move_, [here](https://x.test)', 'a bold move, here', true],
  ['markdown', 'snake_case, 2 * 3 and \\*stars\\*', 'snake_case, 2 * 3 and *stars*', true],
  ['markdown', '**a *b* c** d*ef*g', 'a b c defg', true],
  ['markdown', 'a **bold\nmove** here', 'move here', true],
  ['markdown', 'I paid 5*3 and 4*2', '5*3 and', true],
  ['markdown', '[here](https://x.test/a_(b))', 'x.test', false],
  ['', '- [x] done\n```js\ncode\n```', '[x]', false],
  ['markdown', '~~~ Friday ~~~\na', 'Friday', true],
] as const)('in the %s text %j, %j is found: %s', (type, text, phrase, found) => {
  expect(phraseFinder(phrase)(text, type)).toBe(found)
})

// The rows hold 600,000 combining marks and 200,000 underscores in one word. A finder that looked
// back over the run from each mark would need time that grows with the square of its length.
test.each([
  ['html', `<p>one${'\u0301\u20e8'.repeat(300_000)} two</p>`],
  ['markdown', `one${'_'.repeat(200_000)}one two`],
] as const)(
  'hundreds of thousands of marks in a word do not hold a search up: %s',
  (type, text) => {
    expect(phraseFinder('two')(text, type)).toBe(true)
  },
)

test('every kind of filter must hold, and any value within a kind', async () => {
  const save = (input: EntryInput) => saveEntryV1(db, '', null, input, files)
  // The level is compared and not the number itself, which is why 1.3 is found below by a search
  // for 1.25.
  const walk = await save(on(1, { activity: 3, sentiment: 1.3, tags: ['a'] }))
  const run = await save(on(2, { activity: 4, sentiment: 0.25, tags: ['b'] }))
  const plain = await save(on(3, { text: '<p>Coffee</p>' }))
  await saveEntryV1(db, 'drive-1', null, on(4), files)
  await setFavouriteV1(db, '', run, true)
  const tags = (await db.tagWordsV1.toCollection().primaryKeys()).join(',')

  expect(await search('', {})).toEqual([plain, run, walk])
  // Either activity and either tag will do. The plain entry has neither, and the one in `drive-1`
  // belongs to another journal.
  expect(await search('', { tags, activity: '3,4' })).toEqual([run, walk])
  expect(await search('', { activity: '3,4', sentiment: '1.25' })).toEqual([walk])
  expect(await search('', { query: 'tea', favourite: 'true' })).toEqual([run])
  // The only entry with "Coffee" has no tag, so each condition holds for some entry but both hold
  // for none.
  expect(await search('', { query: 'coffee', tags })).toEqual([])
})

test('finds the only entry of a journal, by its text and by its place', async () => {
  const only = await saveEntryV1(db, '', null, on(1, { address: 'Café Central, Wien' }), files)
  expect(await search('', { query: 'tea' })).toEqual([only])
  expect(await search('', { query: 'cafe central' })).toEqual([only])
})

test('a second-generation tag goes by its server id, or by its marked local one', async () => {
  const save = (input: EntryInput) => saveEntryV2(db, 'sync-1', null, input, files)
  const [synced, fresh] = [await save(on(1, { tags: ['a'] })), await save(on(2, { tags: ['b'] }))]
  const [a, b] = await db.tagWordsV2.toCollection().primaryKeys()
  // The first tag's server id is made equal to the local id of the second. With local ids 1 and 2,
  // the key `2` must mean the first tag, and only `local:2` the second.
  await db.tagWordsV2.update(a!, { externalId: String(b) })

  expect(await search('sync-1', { tags: String(b) })).toEqual([synced])
  expect(await search('sync-1', { tags: `local:${b}` })).toEqual([fresh])
  // A key that names no tag leaves no tag ids to look for, yet the condition still stands: the
  // answer is empty and not the whole journal.
  expect(await search('sync-1', { tags: 'unknown' })).toEqual([])
})

test('the tag of another journal, as while the journal is switched, finds nothing', async () => {
  const entry = await saveEntryV1(db, '', null, on(1, { tags: ['a'] }), files)
  const [tag] = await db.tagWordsV1.toCollection().primaryKeys()
  expect(await search('', { tags: `local:${tag},a-server-id` })).toEqual([])
  // The unknown key beside it is passed over and does not spoil the one that fits.
  expect(await search('', { tags: `${tag},a-server-id` })).toEqual([entry])
})

test('what is found first is the head of the whole, also far below the newest entries', async () => {
  // 37 and 520 have no common factor, so each day from 0 to 519 comes up once, but out of order:
  // 0, 37, 74 and so on. The order of saving therefore cannot pass for the order by date.
  const days = Array.from({ length: 520 }, (_, index) => (index * 37) % 520)
  // Only the older half matches, so neither the newest 50 entries nor the first batch of 200 holds
  // a match.
  const text = (day: number) => (day < 260 ? '<p>Tea</p>' : '<p>Coffee</p>')
  const ids = await Promise.all(
    days.map((day) => saveEntryV2(db, 'sync-1', null, on(day, { text: text(day) }), files)),
  )
  // `ids` runs parallel to `days`, so the place of a day in one gives its entry in the other; the
  // days go from 259 down to 0.
  const newestFirst = Array.from({ length: 260 }, (_, rank) => ids[days.indexOf(259 - rank)])
  let first: unknown[] = []

  const all = await searchEntries('sync-1', parseCriteria({ query: 'tea' }), {
    onFound: (head) => (first = head),
  })

  expect(all).toEqual(newestFirst)
  // The second batch covers days 319 to 120 and brings 140 matches, which are reported. The third
  // adds 120, and as 260 is less than twice 140, they are not reported again. So `first` stops at
  // 140 of 260.
  expect(first.length).toBeGreaterThan(0)
  expect(first.length).toBeLessThan(all.length)
  expect(first).toEqual(newestFirst.slice(0, first.length))
})

test('an answer follows what was written as if all had been searched again', async () => {
  const save = (day: number, text: string, jId: string | null = null, journal = '') =>
    saveEntryV1(db, journal, jId, on(day, { text }), files)
  const [first, second, third] = [await save(1, 'Tea'), await save(2, 'Tea'), await save(3, 'Rum')]
  const before = await search('', { query: 'tea' })
  expect(before).toEqual([second, first])
  // Given an existing id, `save` rewrites that entry. The first moves to the top, the second stops
  // matching and the third starts to.
  await save(5, 'Tea', first)
  await save(2, 'Milk', second)
  await save(4, 'Green tea', third)
  const elsewhere = await save(4, 'Tea', null, 'drive-1')
  // The entry elsewhere matches by its text but not by its journal, and `deleted` has no row at
  // all; neither may be in the answer.
  const changed = [first, second, third, elsewhere, 'deleted']
  const criteria = parseCriteria({ query: 'tea' })
  expect(await searchAgain('', criteria, [...before, 'deleted'], changed)).toEqual([first, third])
  // A whole search must agree with the shortcut, in its order too.
  expect(await search('', { query: 'tea' })).toEqual([first, third])
})
