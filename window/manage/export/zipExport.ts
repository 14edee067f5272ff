import type { ArchiveOutcome, SaveOutcome, ZipExportItem } from '@shared/channels/files'
import { isMediaFileV1Name, parseMediaFileV1Name, randomString } from '@shared/journal/ids'
import type { EntryV1, FileToDownloadV1 } from '@shared/journal/records'
import { tagTitlesV1 } from '@shared/journal/tags'
import { jsonOfEntryV1 } from '@shared/journal/v1/json'
import { mediaFilesOfEntryV1 } from '@shared/journal/v1/media'
import { driveAccessToken } from '@window/accounts/remote/remoteMedia'
import { entryDateLabel } from '@window/journal/dateLabels'
import type { Entry } from '@window/journal/entries'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { showError } from '../notices'
import { saveDialogTexts } from '../saveDialogTexts'
import { readInParts } from './readInParts'

const MAX_NAMED_ENTRIES = 8

/** Media of other devices that the sync has not fetched yet, by their entries. */
async function queuedMedia(linkedAccountId: string): Promise<Map<string, FileToDownloadV1[]>> {
  const byEntry = new Map<string, FileToDownloadV1[]>()
  for (const file of await db.filesToDownloadV1.where({ linkedAccountId }).toArray()) {
    if (!isMediaFileV1Name(file.name)) continue
    const { jId } = parseMediaFileV1Name(file.name)
    byEntry.set(jId, [...(byEntry.get(jId) ?? []), file])
  }
  return byEntry
}

/** Entries of which the sync has still to fetch media of other devices. */
export async function incompleteEntries(
  linkedAccountId: string,
  jIds: string[],
): Promise<EntryV1[]> {
  const queued = await queuedMedia(linkedAccountId)
  const incomplete: string[] = []
  for (const jId of jIds.filter((jId) => queued.has(jId))) {
    const here = await mediaFilesOfEntryV1(db, linkedAccountId, jId)
    const names = new Set(here.map(({ name }) => name))
    if (queued.get(jId)?.some(({ name }) => !names.has(name))) incomplete.push(jId)
  }
  const entries = await db.entriesV1.bulkGet(incomplete)
  return entries.filter((entry) => entry !== undefined)
}

async function zipItem(entry: EntryV1, queued: FileToDownloadV1[] = []): Promise<ZipExportItem> {
  const { linkedAccountId, jId, googleFId } = entry
  const here = await mediaFilesOfEntryV1(db, linkedAccountId, jId)
  const missing = queued.filter(({ name }) => !here.some((file) => file.name === name))
  const files = [...here, ...missing].map(({ googleFId, name }) => ({ googleFId, name }))
  const names = files.map(({ name }) => name)
  const json = jsonOfEntryV1(entry, names, await tagTitlesV1(db, entry))
  return {
    jId,
    googleFId,
    json: JSON.stringify(json, null, 2),
    mediaFilesJson: JSON.stringify(files),
  }
}

/** An export that lacks something is no success. Answers that nothing is left to be said. */
export function reportIncomplete(name: string, incomplete: Entry[]): null {
  const labels = incomplete.map((entry) => entryDateLabel(entry, { dateStyle: 'medium' }))
  const unnamed = labels.length - MAX_NAMED_ENTRIES
  const entries =
    labels.slice(0, MAX_NAMED_ENTRIES).join(' · ') + (unnamed > 0 ? ` (+${unnamed})` : '')
  showError(t('error.errorMessageExportIncomplete', { name, entries }))
  return null
}

export function reportArchive(outcome: ArchiveOutcome, incomplete: Entry[]): SaveOutcome {
  if (!outcome || outcome.missing.length === 0) return outcome && true
  return reportIncomplete(outcome.name, incomplete)
}

/** With `original`, uploaded media come from Google Drive where they can. */
export async function exportEntriesToZip(
  linkedAccountId: string,
  jIds: string[],
  original: boolean,
): Promise<SaveOutcome> {
  const accessToken = linkedAccountId
    ? await driveAccessToken(linkedAccountId).catch(() => null)
    : null
  const queued = await queuedMedia(linkedAccountId)
  const exportId = randomString(16)
  let data: ZipExportItem[] = []
  for await (const next of readInParts(jIds, (entry) => zipItem(entry, queued.get(entry.jId)))) {
    // A year of entries would hold up whoever types while the one request is put into words.
    if (data.length > 0) await bridge.invoke('renderer->main:addZipEntries', { exportId, data })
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
  const missing = outcome ? outcome.missing.map((name) => parseMediaFileV1Name(name).jId) : []
  const incomplete = new Set(missing)
  const entries = await db.entriesV1.bulkGet(jIds.filter((jId) => incomplete.has(jId)))
  return reportArchive(
    outcome,
    entries.filter((entry) => entry !== undefined),
  )
}
