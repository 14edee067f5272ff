import { SyncState } from '@shared/journal/enums'
import { deleteUnusedTags, findOrAddTags } from '@shared/journal/tags'
import { entryV2ToPayload } from '@shared/journal/v2/payload'
import { randomUuid } from '@shared/runtime'
import { refusalOf } from '../../clients/requests'
import type { EntryReceipt } from '../../clients/wire'
import { encryptEntry } from '../entryCipher'
import type { JournalRun } from '../journalRun'
import { StatusCode, SyncFailure } from '../statusCodes'
import type { Connection } from './connection'
import { detachFromServer, hasUnsentEdit, matchTag } from './localState'
import { unlinkedFiles } from './uploadMedia'

function notSynced({ db, linkedAccountId }: JournalRun) {
  return db.entriesV2.where({ linkedAccountId, synced: SyncState.NOT_SYNCED })
}

/** The entry at one moment. Two snapshots have the same `content` unless it was saved between. */
async function snapshotOf({ db, linkedAccountId }: JournalRun, id: number) {
  const entry = await db.entriesV2.get(id)
  const payload = await entryV2ToPayload(db, linkedAccountId, id)
  if (!entry || !payload) return undefined
  return { entry, payload, content: JSON.stringify([payload, entry.dateModified]) }
}

async function storeReceipt(run: JournalRun, id: number, content: string, receipt: EntryReceipt) {
  const { db, linkedAccountId } = run
  const { id: externalId, version, updatedAt, tags = [] } = receipt
  const now = await snapshotOf(run, id)
  if (!now) return
  await db.entriesV2.update(id, { externalId, version, offered: undefined })
  if (now.content !== content) return

  const tagWordIds = await findOrAddTags(
    tags,
    (tag) => matchTag(run, tag),
    (tag) => db.tagWordsV2.add({ linkedAccountId, externalId: tag.id, title: tag.name }),
  )
  const sent = { dateModified: now.entry.dateModified, updatedAt }
  await db.entriesV2.update(id, { tagWordIds, sent })
  await deleteUnusedTags(db, 'V2', now.entry.tagWordIds)
}

function explainRefusal(error: unknown): never {
  if (refusalOf(error) !== 'entries_limit_exceeded') throw error
  throw new SyncFailure(StatusCode.ENTRIES_LIMIT, 'The drive takes no more entries')
}

async function uploadEntry(connection: Connection, id: number): Promise<void> {
  const { run, client, cipher } = connection
  const snapshot = await run.transaction(async () => {
    const row = await run.db.entriesV2.get(id)
    if (row && !row.externalId) {
      await run.db.entriesV2.update(id, { alias: row.alias || randomUuid(), offered: true })
    }
    return snapshotOf(run, id)
  })
  if (!snapshot || !hasUnsentEdit(snapshot.entry)) return
  const { entry, payload, content } = snapshot
  if (payload.text === null) throw new Error('An entry without its text cannot be sent')

  const { previewText, externalId, alias } = entry
  const upload = await encryptEntry({ ...payload, previewText, encrypted: false }, cipher)
  const receipt = externalId
    ? await client.updateEntry(externalId, upload)
    : await client.createEntry(alias ?? '', upload).catch(explainRefusal)
  if (receipt) return run.transaction(() => storeReceipt(run, id, content, receipt))

  await run.transaction((afterCommit) => detachFromServer(run, id, afterCommit))
  await uploadEntry(connection, id)
}

export async function uploadEntries(connection: Connection): Promise<void> {
  const ids = await notSynced(connection.run).primaryKeys()
  await connection.run.each(StatusCode.UPLOAD_ENTRY, ids, 2, (id) => uploadEntry(connection, id))
}

/** An entry is SYNCED once the server has confirmed its latest save and all of its media. */
export function markSynced(run: JournalRun): Promise<void> {
  return run.transaction(async () => {
    const waiting = (await unlinkedFiles(run)).filter((file) => !file.uploaded)
    const incomplete = new Set(waiting.map((file) => file.jId))
    await notSynced(run)
      .and((entry) => !hasUnsentEdit(entry) && !incomplete.has(entry.id))
      .modify((entry) => {
        entry.synced = SyncState.SYNCED
        entry.dateModified = entry.sent?.updatedAt ?? entry.dateModified
        delete entry.sent
      })
  })
}
