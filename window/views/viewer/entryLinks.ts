import { accountFolder } from '@shared/fileAddresses'
import { isEntryV1, isSecondGeneration, LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import type { Entry, EntryId } from '@window/journal/entries'
import { db } from '@window/services/database'

const LINK = /^\w+:\/\/view\/([^/]*)\/([^/?#]+)/

/** The server's id is preferred: a local one means nothing on another computer. */
export function entryLink(entry: Entry): string {
  const id = isEntryV1(entry) ? entry.jId : entry.externalId || entry.id
  return `rideva://view/${accountFolder(entry.linkedAccountId)}/${id}`
}

export async function findLinkedEntry(link: string): Promise<EntryId | undefined> {
  const [, folder, id] = LINK.exec(link) ?? []
  if (folder === undefined || !id) return undefined
  const linkedAccountId = folder === accountFolder(LOCAL_JOURNAL_ID) ? LOCAL_JOURNAL_ID : folder
  if (!isSecondGeneration(linkedAccountId)) {
    return (await db.entriesV1.get({ linkedAccountId, jId: id }))?.jId
  }
  const known = await db.entriesV2.get({ linkedAccountId, externalId: id })
  if (known || !/^\d+$/.test(id)) return known?.id
  return (await db.entriesV2.get({ linkedAccountId, id: Number(id) }))?.id
}
