import type { Table } from 'dexie'
import { boundedLine } from './boundedLine'
import type { JournalDatabase } from './database'
import type { EntryV1, EntryV2, TagWordV2 } from './records'

/** The id of each item's tag, in order and once each. Run it in the entry's own transaction. */
export async function findOrAddTags<Item>(
  items: readonly Item[],
  find: (item: Item) => Promise<{ id: number } | undefined>,
  add: (item: Item) => Promise<number>,
): Promise<number[]> {
  const ids = new Set<number>()
  for (const item of items) ids.add((await find(item))?.id ?? (await add(item)))
  return [...ids]
}

/** The same by title, in one step for all of them: an archive can give an entry thousands of tags. */
async function tagIdsByTitle(
  tags: Table,
  field: 'titleLower' | 'title',
  linkedAccountId: string,
  titles: string[],
  newTag: Partial<TagWordV2> = {},
): Promise<number[]> {
  const wanted = [...new Set(titles.map(boundedLine))]
  const keys = wanted.map((title) => [linkedAccountId, title])
  const found = await tags.where(`[linkedAccountId+${field}]`).anyOf(keys).toArray()
  // Of two tags with one title the older one counts.
  const ids = new Map<string, number>(found.reverse().map((tag) => [tag[field], tag.id]))
  const missing = wanted.filter((title) => !ids.has(title))
  const rows = missing.map((title) => ({ linkedAccountId, [field]: title, ...newTag }))
  const added = await tags.bulkAdd(rows, { allKeys: true })
  missing.forEach((title, position) => ids.set(title, added[position]))
  return wanted.flatMap((title) => ids.get(title) ?? [])
}

export function tagIdsV1(
  db: JournalDatabase,
  linkedAccountId: string,
  titles: readonly string[],
): Promise<number[]> {
  const lower = titles.map((title) => title.toLowerCase())
  return tagIdsByTitle(db.table('tagWordsV1'), 'titleLower', linkedAccountId, lower)
}

export function tagIdsV2(
  db: JournalDatabase,
  linkedAccountId: string,
  titles: readonly string[],
): Promise<number[]> {
  const tags = db.table('tagWordsV2')
  return tagIdsByTitle(tags, 'title', linkedAccountId, [...titles], { externalId: '' })
}

/** The tag ids of several entries, in a few steps for all of them. */
export async function tagIdsOfEach(
  idsOf: typeof tagIdsV1,
  db: JournalDatabase,
  linkedAccountId: string,
  titles: readonly string[][],
): Promise<number[][]> {
  // Side by side, two entries would each add the tag that both lack.
  await idsOf(db, linkedAccountId, titles.flat())
  return Promise.all(titles.map((own) => idsOf(db, linkedAccountId, own)))
}

/** The titles of the entry's tags that still exist, in the entry's order. */
export async function tagTitlesV1(db: JournalDatabase, entry: EntryV1): Promise<string[]> {
  const tags = await db.tagWordsV1.bulkGet([...entry.tagWordIds])
  return tags.flatMap((tag) => (tag ? [tag.titleLower] : []))
}

export async function tagTitlesV2(db: JournalDatabase, entry: EntryV2): Promise<string[]> {
  return (await tagsOfV2(db, entry)).map(({ title }) => title)
}

/** The rows of the same tags. */
export async function tagsOfV2(db: JournalDatabase, entry: EntryV2): Promise<TagWordV2[]> {
  const tags = await db.tagWordsV2.bulkGet([...entry.tagWordIds])
  return tags.filter((tag) => tag !== undefined)
}

/** Deletes those of the tags that no entry references any more. */
export async function deleteUnusedTags(
  db: JournalDatabase,
  generation: 'V1' | 'V2',
  ids: readonly number[],
): Promise<void> {
  const entries = db.table(`entries${generation}`)
  const users = await Promise.all(
    ids.map((id) => entries.where('tagWordIds').equals(id).limit(1).primaryKeys()),
  )
  const unused = ids.filter((_, index) => users[index]?.length === 0)
  if (unused.length > 0) await db.table(`tagWords${generation}`).bulkDelete(unused)
}
