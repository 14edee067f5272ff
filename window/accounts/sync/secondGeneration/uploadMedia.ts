import type { UploadReply } from '@shared/channels/media'
import { accountFolder } from '@shared/fileAddresses'
import type { MediaFileV2 } from '@shared/journal/records'
import type { StoredFileUploader } from '../../clients/driveClient'
import { noRoom } from '../../clients/requests'
import type { JournalRun } from '../journalRun'
import { StatusCode } from '../statusCodes'
import type { Connection } from './connection'

/** The files whose server id is not known yet, uploaded or not. */
export function unlinkedFiles({ db, linkedAccountId }: JournalRun): Promise<MediaFileV2[]> {
  return db.mediaFilesV2.where({ linkedAccountId, externalId: '' }).toArray()
}

async function uploadFile(connection: Connection, id: number): Promise<void> {
  const { run, client, cipher } = connection
  const { db, linkedAccountId } = run
  const file = await db.mediaFilesV2.get(id)
  const entry = file && (await db.entriesV2.get(file.jId))
  if (!file || !entry?.externalId) return

  const { fileName: name, ext, mimeType, fileMetadataDate } = file
  const media = { table: 'mediaFilesV2', linkedAccountId, name, incoming: true } as const
  const plain = await run.environment.readMedia(media, connection.freeSpace)
  // Another file may have taken it meanwhile.
  if (plain.byteLength > connection.freeSpace) throw noRoom()
  connection.freeSpace -= plain.byteLength
  const { bytes, ...fileKey } = cipher ? await cipher.encryptFile(plain) : { bytes: plain }
  const alias = file.alias ?? name
  const fields = { alias, ext, mimeType, fileMetadataDate, position: String(file.position) }
  const stillExists = await db.mediaFilesV2.update(id, { alias, offered: true })
  if (!stillExists) return
  const uploadStored: StoredFileUploader = async (request) => {
    const stored = { prefixes: ['mediaFilesV2', accountFolder(linkedAccountId)], name }
    const json = JSON.stringify({ baseFolder: 'userData', ...stored, ...request })
    const reply = await run.environment.store('uploadPersistedIncomingFile', json)
    return reply as UploadReply | null
  }
  await client.uploadFile(
    entry.externalId,
    bytes,
    { ...fields, ...fileKey },
    cipher ? undefined : uploadStored,
  )
  await db.mediaFilesV2.update(id, { uploaded: 1 })
}

/** Goes by the files' own rows: the editor adds them after the text, which may be SYNCED by then. */
export async function uploadMedia(connection: Connection): Promise<void> {
  const { run } = connection
  const waiting = (await unlinkedFiles(run)).filter((file) => !file.uploaded)
  await run.eachFile(StatusCode.UPLOAD_MEDIA, waiting, ({ id }) => uploadFile(connection, id))
}

/** The service has had time since an earlier run to notice these, and must have missed an object. */
export async function sendAgain({ db }: JournalRun, files: readonly MediaFileV2[]): Promise<void> {
  const ids = files.map(({ id }) => id)
  await db.mediaFilesV2
    .where('id')
    .anyOf(ids)
    .and(({ externalId }) => !externalId)
    .modify({ uploaded: 0 })
}
