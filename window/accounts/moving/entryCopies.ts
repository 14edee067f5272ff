/*
 * Plans how first-generation entries and their files are copied into another journal, as rows of
 * either generation. Both planners settle the new file names first and return them with an
 * `addRows` closure, so that the caller can copy the files before any row points to them. The
 * planned arrays run parallel to `originals`, and `addRows` joins entries to files by that index.
 * It should run in the transaction that removes the originals, so that a throw undoes both.
 */
import { SyncState } from '@shared/journal/enums'
import { isMediaFileV1Name, newEntryV1Id, newMediaFileV1Ids } from '@shared/journal/ids'
import type { EntryV1, EntryV2, MediaFileV1 } from '@shared/journal/records'
import { contentOf, isSameContent } from '@shared/journal/standing'
import { tagTitlesV1, tagTitlesV2 } from '@shared/journal/tags'
import { copyEntryV1ToAccount } from '@shared/journal/v1/entries'
import { convertEntriesV1ToV2, secondGenerationFields } from '@shared/journal/v2/entries'
import { mediaFilesOfEntryV2 } from '@shared/journal/v2/media'
import { db } from '@window/services/database'
import { fetchEntryInFull } from '../remote/fullEntry'

export interface Original {
  entry: EntryV1
  files: MediaFileV1[]
}

/** What entries become in their new journal. Nothing is written until `addRows`. */
export interface EntryCopies {
  /** The media table and the journal. */
  folder: string[]
  /** For each entry, its files' rows in the old journal, and their names in the new one. */
  renamed: { file: MediaFileV1; name: string }[][]
  addRows(): Promise<void>
}

export function firstGenerationCopies(target: string, originals: Original[]): EntryCopies {
  // Chosen before any row exists, because the file ids and names are built from them.
  const ids = originals.map(() => newEntryV1Id(new Date()))
  const renamed = originals.map(({ files }, index) => {
    const mediaIds = newMediaFileV1Ids(ids[index]!, files.length)
    return files.map((file, position) => {
      const mId = mediaIds[position]!
      return { file, mId, name: mId + file.ext }
    })
  })
  async function addRows() {
    for (const [index, { entry }] of originals.entries()) {
      // Passing the planned id keeps the entry in step with the names its files have already been
      // copied under.
      await copyEntryV1ToAccount(db, target, { ...entry, movedFrom: entry.jId }, ids[index])
    }
    const unsent = { googleFId: '', version: -1, synced: SyncState.NOT_SYNCED }
    const rows = renamed.flatMap((files, index) =>
      files.map(({ file, mId, name }) => {
        const moved = { mId, jId: ids[index]!, name, movedFrom: file.mId }
        // The order matters: the later spreads must override the old ids, name and sync state that
        // come with `file`.
        return { ...file, ...unsent, ...moved, linkedAccountId: target }
      }),
    )
    await db.mediaFilesV1.bulkAdd(rows)
  }
  return { folder: ['mediaFilesV1', target], renamed, addRows }
}

/** Whether nothing of the original is missing there. */
async function holds(row: EntryV2, { entry, files }: Original): Promise<boolean> {
  // Brought to second-generation fields first so that like is compared with like; tags are
  // compared by title.
  const copy = contentOf(secondGenerationFields(entry), await tagTitlesV1(db, entry))
  if (!isSameContent(copy, contentOf(row, await tagTitlesV2(db, row)))) return false
  const present = await mediaFilesOfEntryV2(db, row.linkedAccountId, row.id)
  // Matches the old file name against the alias that `addRows` gives a copied file. Further files
  // in the target do not count against it.
  return files.every(({ name }) => present.some(({ alias }) => alias === name))
}

/**
 * A journal on Google Drive is on other computers too, which may move it as well. So the copies are named
 * after their originals: the server knows by that which are the same.
 */
export async function secondGenerationCopies(
  target: string,
  originals: Original[],
): Promise<EntryCopies> {
  const findNamesakes = async () => {
    const named = db.entriesV2.where('alias').anyOf(originals.map(({ entry }) => entry.jId))
    return named.and(({ linkedAccountId }) => linkedAccountId === target).toArray()
  }
  // A null text cannot be compared, so it is fetched first. The namesakes are then read again to
  // see the fetched text.
  for (const { id, text } of await findNamesakes()) {
    if (text === null) await fetchEntryInFull(target, id)
  }
  const namesakes = await findNamesakes()
  const plans = await Promise.all(
    originals.map(async (original) => {
      // Three cases: without a namesake, the entry is copied with its old id as alias; with an
      // equal one, nothing is copied; with a differing one, a separate copy is made without the
      // alias, which is already taken.
      const namesake = namesakes.find(({ alias }) => alias === original.entry.jId)
      const present = namesake && (await holds(namesake, original)) ? namesake : undefined
      return { ...original, present, alias: namesake ? undefined : original.entry.jId }
    }),
  )
  // An entry that is already present keeps an empty list, so the indexes still match `plans`.
  const renamed = plans.map(({ files, present }) =>
    (present ? [] : files).map((file) => ({ file, name: crypto.randomUUID() + file.ext })),
  )
  async function addRows() {
    // The plan rests on the namesakes as they were before the files were copied. If one has come
    // or changed since, the entry could end up there twice.
    if (JSON.stringify(await findNamesakes()) !== JSON.stringify(namesakes)) {
      throw new Error('A sync has brought some of the entries meanwhile')
    }
    const added = plans.filter(({ present }) => !present)
    const addedIds = await convertEntriesV1ToV2(
      db,
      target,
      added.map(({ entry }) => entry),
      added.map(({ alias }) => alias),
    )
    // An entry already in the target gets no new row, only the note of where it was moved from.
    for (const { present, entry } of plans) {
      if (present) await db.entriesV2.update(present.id, { movedFrom: entry.jId })
    }
    const now = new Date().toISOString()
    // `added` is shorter than `plans`, so the new id is looked up by the plan's place in it: with
    // [present, new], the second plan has the first id. Present plans have no files and never
    // reach the lookup. A file keeps its old name as alias only if its entry got one too, which
    // lets `holds` recognise it later.
    const rows = renamed.flatMap((files, index) =>
      files.map(({ file, name }, position) => ({
        externalId: '',
        linkedAccountId: target,
        jId: addedIds[added.indexOf(plans[index]!)]!,
        fileMetadataDate: now,
        createdAt: now,
        fileName: name,
        mimeType: file.mimeType,
        ext: file.ext,
        position,
        movedFrom: file.mId,
        alias: plans[index]!.alias && isMediaFileV1Name(file.name) ? file.name : name,
        uploaded: 0 as const,
      })),
    )
    await db.mediaFilesV2.bulkAdd(rows)
  }
  return { folder: ['mediaFilesV2', target], renamed, addRows }
}
