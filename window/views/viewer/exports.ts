import { isEntryV1 } from '@shared/journal/generation'
import { randomString } from '@shared/journal/ids'
import type { EntryV1, EntryV2 } from '@shared/journal/records'
import { entryV1ToJson } from '@shared/journal/v1/json'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { entryV2ToPayload } from '@shared/journal/v2/payload'
import {
  driveAccessToken,
  entryExportMedia,
  originalDownload,
} from '@window/accounts/remote/remoteMedia'
import { isMediaFileV1, type MediaFile } from '@window/editor/tiles/mediaSources'
import { bridge } from '@window/services/bridge'
import { db } from '@window/services/database'
import { t } from '@window/services/i18n'
import type { Entry } from '../journal/entries'

function dialogTexts(ext: string) {
  return {
    ext,
    title: t('saveDialog.title'),
    saveBtnLabel: t('button.save'),
    filterNameExt: t('saveDialog.filterNameExt', { ext }),
  }
}

export function hasRemoteOriginal(file: MediaFile): boolean {
  return !!(isMediaFileV1(file) ? file.googleFId : file.externalId)
}

export async function downloadOriginalMedia(file: MediaFile): Promise<boolean> {
  const download = await originalDownload(file)
  if (!download) return false
  return bridge.invoke('renderer->main:saveFile', {
    ...download,
    ...dialogTexts(download.ext),
    filterNameAll: t('saveDialog.filterNameAll'),
  })
}

async function exportEntryZipV1({ linkedAccountId, jId, googleFId }: EntryV1): Promise<boolean> {
  const json = await entryV1ToJson(db, linkedAccountId, jId)
  if (!json) return false
  const media = await mediaFilesOfEntryV1(db, linkedAccountId, jId)
  const original = media.some(hasRemoteOriginal)
  const mediaFiles = media.map((file) => ({ googleFId: file.googleFId, name: file.name }))
  return bridge.invoke('renderer->main:exportToGoogleDriveZip', {
    ...dialogTexts('zip'),
    linkedAccountId,
    original,
    accessToken: original ? await driveAccessToken(linkedAccountId) : null,
    data: [
      { jId, googleFId, json: JSON.stringify(json), mediaFilesJson: JSON.stringify(mediaFiles) },
    ],
  })
}

async function exportEntryZipV2(entry: EntryV2): Promise<boolean> {
  const payload = await entryV2ToPayload(db, entry.linkedAccountId, entry.id)
  if (!payload) return false
  const id = entry.externalId || randomString(20)
  return bridge.invoke('renderer->main:exportToZipFromV2', {
    ...dialogTexts('zip'),
    ...(await entryExportMedia(entry)),
    externalEntryId: id,
    json: JSON.stringify({ ...payload, id, schemaVersion: 2, encrypted: false }, null, 2),
  })
}

export function exportEntryZip(entry: Entry): Promise<boolean> {
  return isEntryV1(entry) ? exportEntryZipV1(entry) : exportEntryZipV2(entry)
}
