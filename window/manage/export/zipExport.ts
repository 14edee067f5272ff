/*
 * Hands entries to the host for a ZIP archive, each as JSON with a list of its media. They are
 * read in parts, and the parts are sent in order under one export id. The last part travels with
 * the request that finishes the archive, and the media missing from its outcome are then reported
 * by entry.
 */
import type { SaveOutcome, ZipExportItem } from '@shared/channels/files'
import { randomString } from '@shared/journal/ids'
import type { EntryV1 } from '@shared/journal/records'
import { tagTitlesV1 } from '@shared/journal/tags'
import { jsonOfEntryV1 } from '@shared/journal/v1/json'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { driveAccessToken } from '@window/accounts/remote/remoteMedia'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { saveDialogTexts } from '../saveDialogTexts'
import { reportOutcomeV1, unfetchedMedia, type UnfetchedMedia } from './missingMedia'
import { readInParts } from './readInParts'

/**
 * Runs inside the read transaction of `readInParts`, so it may wait for nothing but the tables
 * named there.
 */
async function zipItem(entry: EntryV1, unfetched: UnfetchedMedia): Promise<ZipExportItem> {
  const { linkedAccountId, jId, googleFId } = entry
  const here = await mediaFilesOfEntryV1(db, linkedAccountId, jId)
  const files = [...here, ...unfetched(jId, here)].map(({ googleFId, name }) => ({
    googleFId,
    name,
  }))
  const names = files.map(({ name }) => name)
  const json = jsonOfEntryV1(entry, names, await tagTitlesV1(db, entry))
  return {
    jId,
    googleFId,
    json: JSON.stringify(json, null, 2),
    mediaFilesJson: JSON.stringify(files),
  }
}

/** With `original`, uploaded media come from Google Drive where they can. */
export async function exportEntriesToZip(
  linkedAccountId: string,
  jIds: string[],
  original: boolean,
): Promise<SaveOutcome> {
  // A token that cannot be had becomes null, and the export goes on without it.
  const accessToken = linkedAccountId
    ? await driveAccessToken(linkedAccountId).catch(() => null)
    : null
  const unfetched = await unfetchedMedia(linkedAccountId)
  const exportId = randomString(16)
  let data: ZipExportItem[] = []
  for await (const next of readInParts(jIds, (entry) => zipItem(entry, unfetched))) {
    // A year of entries would hold up whoever types while the one request is put into words.
    if (data.length > 0) await bridge.invoke('renderer->main:addZipEntries', { exportId, data })
    // Each part is held back until the next arrives. Of 45 entries, two parts of 20 go ahead and
    // the remaining 5 go with the final request.
    data = next
  }
  const outcome = await bridge.invoke('renderer->main:exportToGoogleDriveZip', {
    exportId,
    accessToken,
    linkedAccountId,
    data,
    original,
    ...saveDialogTexts('zip'),
  })
  return reportOutcomeV1(outcome, jIds)
}
