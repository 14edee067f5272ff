import { SyncState } from '@shared/journal/enums'
import type { EntryContent } from '@shared/journal/records'
import { contentOf, IN_STEP, isUnanswered, sending } from '@shared/journal/standing'
import { deleteUnusedTags, findOrAddTags, tagsOfV2 } from '@shared/journal/tags'
import { entryV2ToPayload } from '@shared/journal/v2/payload'
import { randomUuid } from '@shared/runtime'
import { EntryChanged } from '../../clients/driveClient'
import { refusalOf } from '../../clients/requests'
import type { EntryReceipt } from '../../clients/wire'
import { encryptEntry, fetchWholeEntry } from '../entryCipher'
import type { JournalRun } from '../journalRun'
import { StatusCode, SyncFailure } from '../statusCodes'
import type { Connection } from './connection'
import { pullDeletions } from './deletions'
import { hasUnsentEdit, matchTag, sendLostEntry } from './localState'
import { takeOver } from './takeOver'
import { unlinkedFiles } from './uploadMedia'

/** Each is based on a newer state of the server than the one before it. */
const MAX_ATTEMPTS = 5

function notSynced({ db, linkedAccountId }: JournalRun) {
  return db.entriesV2.where({ linkedAccountId, synced: SyncState.NOT_SYNCED })
}

/** The entry at one moment. */
async function snapshotOf({ db, linkedAccountId }: JournalRun, id: number) {
  const entry = await db.entriesV2.get(id)
  const payload = await entryV2ToPayload(db, linkedAccountId, id)
  return entry && payload && { entry, payload, content: contentOf(entry, payload.tags) }
}

/** Marks the entry as sent before it leaves, since its answer may be lost. */
async function prepareUpload(run: JournalRun, id: number) {
  const snapshot = await snapshotOf(run, id)
  if (!snapshot || !hasUnsentEdit(snapshot.entry)) return undefined
  const { entry, payload } = snapshot
  if (payload.text === null) throw new Error('An entry without its text cannot be sent')
  const alias = entry.externalId ? entry.alias : entry.alias || randomUuid()
  const { seen, uploadId } = sending(entry, payload.tags)
  await run.db.entriesV2.update(id, { seen, alias })
  const tagIds = (await tagsOfV2(run.db, entry)).map(({ externalId }) => externalId ?? '')
  return { ...snapshot, alias, uploadId, tagIds }
}

async function storeReceipt(
  run: JournalRun,
  id: number,
  sent: EntryContent,
  lastUploadId: string,
  { id: externalId, version, updatedAt, tags }: EntryReceipt,
) {
  const { db, linkedAccountId } = run
  const now = await snapshotOf(run, id)
  if (!now) return
  await db.entriesV2.update(id, { externalId, version, lastUploadId, seen: [sent] })
  // Also for an entry that was edited meanwhile: a tag is known by its id once it is renamed.
  for (const tag of tags ?? []) await matchTag(run, tag)
  if (JSON.stringify(now.content) !== JSON.stringify(sent)) return

  const tagWordIds =
    tags &&
    (await findOrAddTags(
      tags,
      (tag) => matchTag(run, tag),
      (tag) => db.tagWordsV2.add({ linkedAccountId, externalId: tag.id, title: tag.name }),
    ))
  const dateModified = updatedAt || now.entry.dateModified
  const names = tags?.map(({ name }) => name) ?? sent.tags
  const confirmed = { dateModified, seen: [{ ...sent, tags: names, dateModified }] }
  await db.entriesV2.update(id, { ...confirmed, ...(tagWordIds && { tagWordIds }) })
  await deleteUnusedTags(db, 'V2', now.entry.tagWordIds)
}

/** What the server has of another entry would take the place of this one's words. */
async function requireOwnId({ db, linkedAccountId }: JournalRun, id: number, externalId: string) {
  const known = await db.entriesV2.get({ linkedAccountId, externalId })
  if (known && known.id !== id) throw new Error('The server took a new entry for another one')
}

function explainRefusal(error: unknown): never {
  if (refusalOf(error) !== 'entries_limit_exceeded') throw error
  throw new SyncFailure(StatusCode.ENTRIES_LIMIT, 'The drive takes no more entries')
}

/** Learns what the server has in place of what the upload was based on. */
async function catchUp({ run, client, cipher }: Connection, id: number, externalId: string) {
  const remote = await fetchWholeEntry(client, cipher, externalId)
  await run.transaction(async () => {
    const local = await run.db.entriesV2.get(id)
    if (local) await takeOver(run, local, remote)
  })
}

/** For an entry that the server no longer has. Whoever has deleted it has deleted its photos too. */
async function sendUnlessDeleted(connection: Connection, id: number, externalId?: string) {
  const { run } = connection
  await pullDeletions(connection)
  await run.transaction(async () => {
    const entry = await run.db.entriesV2.get(id)
    if (!entry || entry.externalId !== externalId) return
    // Nobody has: the server has lost it, and perhaps more.
    await sendLostEntry(run, entry)
    await run.saveState({ wasSetBack: true })
  })
}

/** Has the server make a tag again that it has lost, so that no list of deletions names it. */
async function forgetTagIds({ db }: JournalRun, id: number) {
  const { tagWordIds = [] } = (await db.entriesV2.get(id)) ?? {}
  await db.tagWordsV2.where('id').anyOf(tagWordIds).modify({ externalId: '' })
}

async function uploadEntry(
  connection: Connection,
  id: number,
  attempts = MAX_ATTEMPTS,
): Promise<void> {
  if (attempts === 0) throw new Error('The entry keeps changing on the server')
  const { run, client, cipher } = connection
  const snapshot = await run.transaction(() => prepareUpload(run, id))
  if (!snapshot) return
  const { entry, payload, content, alias, uploadId, tagIds } = snapshot
  const { previewText, externalId, version } = entry
  const plain = { ...payload, tagIds, previewText, uploadId, encrypted: false }
  const upload = await encryptEntry(plain, cipher)
  try {
    const receipt = externalId
      ? await client.updateEntry(externalId, version, upload)
      : await client.createEntry(alias ?? '', upload).catch(explainRefusal)
    if (receipt) await requireOwnId(run, id, receipt.id)
    if (receipt?.existed) await catchUp(connection, id, receipt.id)
    else if (receipt)
      return await run.transaction(() => storeReceipt(run, id, content, uploadId, receipt))
    else await sendUnlessDeleted(connection, id, externalId)
  } catch (error) {
    if (refusalOf(error) === 'tag_not_found') {
      await pullDeletions(connection)
      if (attempts < MAX_ATTEMPTS) await forgetTagIds(run, id)
    } else if (error instanceof EntryChanged && externalId) {
      await catchUp(connection, id, externalId)
    } else throw error
  }
  await uploadEntry(connection, id, attempts - 1)
}

export async function uploadEntries(connection: Connection): Promise<void> {
  const { run } = connection
  const tried = new Set<number>()
  const unsent = () => notSynced(run).and(hasUnsentEdit).primaryKeys()
  const untried = async () => (await unsent()).filter((id) => !tried.has(id))
  // From the unanswered ones, the present names of tags are learnt that others may have too.
  let ids = await notSynced(run).and(isUnanswered).primaryKeys()
  do {
    for (const id of ids) tried.add(id)
    await run.each(StatusCode.UPLOAD_ENTRY, ids, 2, (id) => uploadEntry(connection, id))
    // A conflict makes a further entry, which must not wait for the next run.
    ids = await untried()
  } while (ids.length > 0)
}

/** An entry is SYNCED once the server has confirmed its latest save and named all of its media. */
export function markSynced(run: JournalRun): Promise<void> {
  return run.transaction(async () => {
    const incomplete = new Set((await unlinkedFiles(run)).map((file) => file.jId))
    await notSynced(run)
      .and((entry) => !hasUnsentEdit(entry) && !incomplete.has(entry.id))
      .modify(IN_STEP)
  })
}
