import type { ArchiveOutcome, SaveOutcome } from '@shared/channels/files'
import { isMediaFileV1Name, parseMediaFileV1Name } from '@shared/journal/ids'
import type { FileToDownloadV1 } from '@shared/journal/records'
import { entryDateLabel } from '@window/journal/dateLabels'
import type { Entry } from '@window/journal/entries'
import { db } from '@window/services/database'
import { t } from '@window/services/i18n'
import { showError } from '../notices'

const MAX_NAMED_ENTRIES = 8

/** Gives an entry's media of other devices that the sync has still to fetch, beside those that are here. */
export type UnfetchedMedia = (jId: string, here: { name: string }[]) => FileToDownloadV1[]

export async function unfetchedMedia(linkedAccountId: string): Promise<UnfetchedMedia> {
  const queued = new Map<string, FileToDownloadV1[]>()
  for (const file of await db.filesToDownloadV1.where({ linkedAccountId }).toArray()) {
    if (!isMediaFileV1Name(file.name)) continue
    const { jId } = parseMediaFileV1Name(file.name)
    queued.set(jId, [...(queued.get(jId) ?? []), file])
  }
  return (jId, here) =>
    (queued.get(jId) ?? []).filter(({ name }) => !here.some((file) => file.name === name))
}

/** An export that lacks something is no success. Null when nothing is left to be said. */
export function reportOutcome(outcome: ArchiveOutcome, incomplete: Entry[]): SaveOutcome {
  if (!outcome || outcome.missing.length === 0) return outcome && true
  const labels = incomplete.map((entry) => entryDateLabel(entry, { dateStyle: 'medium' }))
  const unnamed = labels.length - MAX_NAMED_ENTRIES
  const entries =
    labels.slice(0, MAX_NAMED_ENTRIES).join(' · ') + (unnamed > 0 ? ` (+${unnamed})` : '')
  showError(t('error.errorMessageExportIncomplete', { name: outcome.name, entries }))
  return null
}

/** Of first-generation entries, whose media files tell by their names where they belong. */
export async function reportOutcomeV1(
  outcome: ArchiveOutcome,
  jIds: string[],
): Promise<SaveOutcome> {
  const missing = outcome ? outcome.missing.map((name) => parseMediaFileV1Name(name).jId) : []
  const incomplete = new Set(missing)
  const entries = await db.entriesV1.bulkGet(jIds.filter((jId) => incomplete.has(jId)))
  return reportOutcome(
    outcome,
    entries.filter((entry) => entry !== undefined),
  )
}
