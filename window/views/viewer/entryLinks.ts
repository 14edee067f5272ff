import { accountFolder } from '@shared/fileAddresses'
import { isEntryDate } from '@shared/journal/dates'
import { isEntryV1, isSecondGeneration, LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import type { Entry, EntryId } from '@window/journal/entries'
import { db } from '@window/services/database'

const LINK = /^\w+:\/\/view\/([^/]*)\/([^/?#]+)/

/** A local id would mean another entry on another computer. Until the server gives one, the alias serves. */
export function entryLink(entry: Entry): string {
  const id = isEntryV1(entry) ? entry.jId : entry.externalId || entry.alias || entry.id
  return `rideva://view/${accountFolder(entry.linkedAccountId)}/${id}`
}

/** What a first-generation entry has become that was moved, or came back from an archive: it has another id. */
async function findSuccessor(jId: string): Promise<EntryId | undefined> {
  const moved = await db.entriesV2.get({ alias: jId })
  // Each id begins with its entry's date.
  const date = new Date(Number.parseInt(jId, 10))
  if (moved || !isEntryDate(date)) return moved?.id
  const [first, ...others] = [
    ...(await db.entriesV1.where({ dateOfJournal: date.getTime() }).primaryKeys()),
    ...(await db.entriesV2.where({ dateOfJournal: date.toISOString() }).primaryKeys()),
  ]
  return others.length === 0 ? first : undefined
}

export async function findLinkedEntry(link: string): Promise<EntryId | undefined> {
  const [, folder, id] = LINK.exec(link) ?? []
  if (folder === undefined || !id) return undefined
  const linkedAccountId = folder === accountFolder(LOCAL_JOURNAL_ID) ? LOCAL_JOURNAL_ID : folder
  if (!isSecondGeneration(linkedAccountId)) {
    return (await db.entriesV1.get({ linkedAccountId, jId: id }))?.jId ?? findSuccessor(id)
  }
  const known =
    (await db.entriesV2.get({ linkedAccountId, externalId: id })) ??
    (await db.entriesV2.get({ alias: id }))
  if (known || !/^\d+$/.test(id)) return known?.id
  return (await db.entriesV2.get({ linkedAccountId, id: Number(id) }))?.id
}
