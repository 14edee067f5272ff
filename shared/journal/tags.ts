import { boundedLine } from './boundedLine'
import type { JournalDatabase } from './database'
import type { EntryV1, EntryV2 } from './records'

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

export function tagIdsV1(
  db: JournalDatabase,
  linkedAccountId: string,
  titles: readonly string[],
): Promise<number[]> {
  return findOrAddTags(
    titles.map((title) => ({ linkedAccountId, titleLower: boundedLine(title.toLowerCase()) })),
    (tag) => db.tagWordsV1.get(tag),
    (tag) => db.tagWordsV1.add(tag),
  )
}

export function tagIdsV2(
  db: JournalDatabase,
  linkedAccountId: string,
  titles: readonly string[],
): Promise<number[]> {
  return findOrAddTags(
    titles.map((title) => ({ linkedAccountId, title: boundedLine(title) })),
    (tag) => db.tagWordsV2.get(tag),
    (tag) => db.tagWordsV2.add({ ...tag, externalId: '' }),
  )
}

/** The titles of the entry's tags that still exist, in the entry's order. */
export async function tagTitlesV1(db: JournalDatabase, entry: EntryV1): Promise<string[]> {
  const tags = await db.tagWordsV1.bulkGet([...entry.tagWordIds])
  return tags.flatMap((tag) => (tag ? [tag.titleLower] : []))
}

export async function tagTitlesV2(db: JournalDatabase, entry: EntryV2): Promise<string[]> {
  const tags = await db.tagWordsV2.bulkGet([...entry.tagWordIds])
  return tags.flatMap((tag) => (tag ? [tag.title] : []))
}

/** Deletes those of the tags that no entry references any more. */
export async function deleteUnusedTags(
  db: JournalDatabase,
  generation: 'V1' | 'V2',
  ids: readonly number[],
): Promise<void> {
  const entries = db.table(`entries${generation}`)
  for (const id of ids) {
    const users = await entries.where('tagWordIds').equals(id).limit(1).primaryKeys()
    if (users.length === 0) await db.table(`tagWords${generation}`).delete(id)
  }
}
