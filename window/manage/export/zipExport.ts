import type { SaveOutcome, ZipExportItem } from '@shared/channels/files'
import type { EntryV1 } from '@shared/journal/records'
import { entryV1ToJson } from '@shared/journal/v1/json'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { driveAccessToken } from '@window/accounts/remote/remoteMedia'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { saveDialogTexts } from '../saveDialogTexts'

/** None for an entry that has been deleted meanwhile. */
async function zipItems({ linkedAccountId, jId, googleFId }: EntryV1): Promise<ZipExportItem[]> {
  const json = await entryV1ToJson(db, linkedAccountId, jId)
  if (!json) return []
  const files = await mediaFilesOfEntryV1(db, linkedAccountId, jId)
  const mediaFilesJson = JSON.stringify(files.map(({ googleFId, name }) => ({ googleFId, name })))
  return [{ jId, googleFId, json: JSON.stringify(json, null, 2), mediaFilesJson }]
}

function refreshDriveAccessToken(linkedAccountId: string): Promise<string | null> {
  return driveAccessToken(linkedAccountId).catch(() => null)
}

/** With `original`, uploaded media come from Google Drive. */
export async function exportEntriesToZip(
  linkedAccountId: string,
  entries: EntryV1[],
  original: boolean,
): Promise<SaveOutcome> {
  const accessToken = linkedAccountId ? await refreshDriveAccessToken(linkedAccountId) : null
  if (original && !accessToken) return false
  const data = (await Promise.all(entries.map(zipItems))).flat()
  return bridge.invoke('renderer->main:exportToGoogleDriveZip', {
    accessToken,
    linkedAccountId,
    data,
    original,
    ...saveDialogTexts('zip'),
  })
}
