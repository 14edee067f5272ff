/*
 * Saves a single media file or a whole entry through the main process and returns the outcome for
 * the caller to report. A media file is taken from its remote original if it has one, otherwise
 * from the local copy. An entry takes one of two routes by its generation: the first goes by id to
 * the shared zip export, the second is turned into JSON here and sent along with its media. Where
 * there is nothing to send, the outcome is false.
 */
import type { SaveOutcome } from '@shared/channels/files'
import { mediaAddress } from '@shared/fileAddresses'
import { isEntryV1 } from '@shared/journal/generation'
import { randomString } from '@shared/journal/ids'
import { fileExtension } from '@shared/journal/mediaTypes'
import type { EntryV1, EntryV2 } from '@shared/journal/records'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { entryV2ToPayload } from '@shared/journal/v2/payload'
import { entryExportMedia, originalDownload } from '@window/accounts/remote/remoteMedia'
import type { Entry } from '@window/journal/entries'
import { isMediaFileV1, storedMedia, type MediaFile } from '@window/journal/tiles/mediaSources'
import { reportOutcome } from '@window/manage/export/missingMedia'
import { exportEntriesToZip } from '@window/manage/export/zipExport'
import { saveDialogTexts } from '@window/manage/saveDialogTexts'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'

/**
 * Each generation of media file keeps its remote id in a different field; an empty id counts as
 * none.
 */
export function hasRemoteOriginal(file: MediaFile): boolean {
  return !!(isMediaFileV1(file) ? file.googleFId : file.externalId)
}

/**
 * Gives the address and names that `downloadOriginalMedia` spreads into its request, in place of a
 * remote download.
 */
function localDownload(file: MediaFile) {
  const { name } = storedMedia(file)
  return { url: mediaAddress(storedMedia(file)), name, ext: fileExtension(name) }
}

/** The remote original; a file that has none is as it was attached. */
export async function downloadOriginalMedia(file: MediaFile): Promise<SaveOutcome> {
  // If a remote original yields no download, the result is false; the local copy does not step in.
  const download = hasRemoteOriginal(file) ? await originalDownload(file) : localDownload(file)
  if (!download) return false
  return bridge.invoke('renderer->main:saveFile', {
    ...download,
    ...saveDialogTexts(download.ext),
    filterNameAll: t('saveDialog.filterNameAll'),
  })
}

async function exportEntryZipV1(entry: EntryV1): Promise<SaveOutcome> {
  // The media are read only to set the flag below, for which one file with a remote original is
  // enough.
  const media = await mediaFilesOfEntryV1(db, entry.linkedAccountId, entry.jId)
  return exportEntriesToZip(entry.linkedAccountId, [entry.jId], media.some(hasRemoteOriginal))
}

async function exportEntryZipV2(entry: EntryV2): Promise<SaveOutcome> {
  const payload = await entryV2ToPayload(db, entry.linkedAccountId, entry.id)
  if (!payload) return false
  // An entry without an external id gets a random one. The same value goes into `externalEntryId`
  // and the JSON, where it follows the spread payload and so replaces any id from there.
  const id = entry.externalId || randomString(20)
  const outcome = await bridge.invoke('renderer->main:exportToZipFromV2', {
    ...saveDialogTexts('zip'),
    ...(await entryExportMedia(entry)),
    externalEntryId: id,
    json: JSON.stringify({ ...payload, id, schemaVersion: 2, encrypted: false }, null, 2),
  })
  return reportOutcome(outcome, [entry])
}

export function exportEntryZip(entry: Entry): Promise<SaveOutcome> {
  return isEntryV1(entry) ? exportEntryZipV1(entry) : exportEntryZipV2(entry)
}
