import type { ArchiveOutcome, SaveOutcome, ZipExportItem } from '@shared/channels/files'
import { isMediaFileV1Name, parseMediaFileV1Name } from '@shared/journal/ids'
import type { EntryV1, FileToDownloadV1 } from '@shared/journal/records'
import { entryV1ToJson } from '@shared/journal/v1/json'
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

/** None for an entry that has been deleted meanwhile. */
async function zipItems(
  { linkedAccountId, jId, googleFId }: EntryV1,
  queued: FileToDownloadV1[] = [],
): Promise<ZipExportItem[]> {
  const json = await entryV1ToJson(db, linkedAccountId, jId)
  if (!json) return []
  const here = await mediaFilesOfEntryV1(db, linkedAccountId, jId)
  const missing = queued.filter(({ name }) => !here.some((file) => file.name === name))
  const files = [...here, ...missing].map(({ googleFId, name }) => ({ googleFId, name }))
  const whole = { ...json, photos: files.map(({ name }) => name) }
  return [
    { jId, googleFId, json: JSON.stringify(whole, null, 2), mediaFilesJson: JSON.stringify(files) },
  ]
}

/** An archive that lacks something is no success. Null when nothing is left to be said. */
export function reportArchive(outcome: ArchiveOutcome, incomplete: Entry[]): SaveOutcome {
  if (!outcome || outcome.missing.length === 0) return outcome && true
  const labels = incomplete.map((entry) => entryDateLabel(entry, { dateStyle: 'medium' }))
  const unnamed = labels.length - MAX_NAMED_ENTRIES
  const entries =
    labels.slice(0, MAX_NAMED_ENTRIES).join(' · ') + (unnamed > 0 ? ` (+${unnamed})` : '')
  showError(t('error.errorMessageExportIncomplete', { name: outcome.name, entries }))
  return null
}

/** With `original`, uploaded media come from Google Drive where they can. */
export async function exportEntriesToZip(
  linkedAccountId: string,
  entries: EntryV1[],
  original: boolean,
): Promise<SaveOutcome> {
  const accessToken = linkedAccountId
    ? await driveAccessToken(linkedAccountId).catch(() => null)
    : null
  const queued = await queuedMedia(linkedAccountId)
  const data = await readInParts(entries, (entry) => zipItems(entry, queued.get(entry.jId)))
  const outcome = await bridge.invoke('renderer->main:exportToGoogleDriveZip', {
    accessToken,
    linkedAccountId,
    data: data.flat(),
    original,
    ...saveDialogTexts('zip'),
  })
  const missing = outcome ? outcome.missing.map((name) => parseMediaFileV1Name(name).jId) : []
  const incomplete = new Set(missing)
  return reportArchive(
    outcome,
    entries.filter(({ jId }) => incomplete.has(jId)),
  )
}
