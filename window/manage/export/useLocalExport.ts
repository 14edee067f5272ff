import type { SaveOutcome } from '@shared/channels/files'
import { LOCAL_JOURNAL_ID } from '@shared/journal/generation'
import { dayOfDate } from '@window/journal/dateLabels'
import { withDetails } from '@window/journal/entries'
import { AppEvent, bus } from '@window/services/bus'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { finishWhenLocked, locked } from '@window/services/lock'
import { useMainStore } from '@window/services/mainStore'
import { onScopeDispose, reactive, type Ref } from 'vue'
import { showError, showSuccess } from '../notices'
import { saveDialogTexts } from '../saveDialogTexts'
import { defaultDateRange, wholeDays } from '../selection/dateRange'
import { exportPages } from './exportDocument'
import { entriesToExport } from './exportEntries'
import type { ExportKind } from './exportKinds'
import { reportOutcomeV1, unfetchedMedia } from './missingMedia'
import { readInParts } from './readInParts'
import { useExporterFrame, type ExportedDocx } from './useExporterFrame'
import { exportEntriesToZip } from './zipExport'

/** A leap year passes, although the message speaks of a year of 365 days. */
const MAX_DAYS = 366

/** Prints or exports entries of a first-generation journal. Setting `shown` to false ends it. */
export function useLocalExport(
  frame: Readonly<Ref<HTMLIFrameElement | null>>,
  shown: Ref<boolean>,
) {
  const store = useMainStore()
  const { preparePrint, makeDocx } = useExporterFrame(frame)
  /** What is still being made in the frame goes with it. */
  let isInFrame = false

  const job = reactive({
    linkedAccountId: LOCAL_JOURNAL_ID,
    kind: 'print' as ExportKind,
    /** The one entry to export; without it, dates and tags choose. */
    jId: undefined as string | undefined,
    dates: defaultDateRange(),
    tagIds: [] as number[],
    original: false,
    showsFrame: false,
    busy: false,
  })

  /** Nothing when the range is refused. */
  async function chosenEntries(): Promise<string[] | undefined> {
    const { linkedAccountId, jId } = job
    if (jId) return db.entriesV1.where({ linkedAccountId, jId }).primaryKeys()
    const { start, end, count } = wholeDays(job.dates)
    const [first, last] = [start, end].map((instant) => dayOfDate(new Date(instant)))
    if (count <= MAX_DAYS) return entriesToExport(linkedAccountId, [first!, last!], job.tagIds)
    showError(t('error.errorMessagePrintExceededDateRange', { daysCount: 365 }))
    return undefined
  }

  async function saveDocx({ parts, missing }: ExportedDocx, jIds: string[]): Promise<SaveOutcome> {
    const last = parts.length - 1
    for (const [position, base64] of parts.slice(0, last).entries()) {
      await bridge.invoke('renderer->main:addBase64Part', { base64, position })
    }
    const saved = await bridge.invoke('renderer->main:exportBase64', {
      base64: parts[last] ?? '',
      position: last,
      name: 'file',
      ...saveDialogTexts('docx'),
    })
    return saved && reportOutcomeV1({ name: 'DOCX', missing }, jIds)
  }

  async function runFrameOutput(jIds: string[]): Promise<SaveOutcome> {
    job.showsFrame = isInFrame = true
    const unfetched = await unfetchedMedia(job.linkedAccountId)
    const texts: string[] = []
    for await (const entries of readInParts(jIds, withDetails)) {
      const pages = await exportPages(entries, unfetched, store.temperatureUnit)
      // A year of them at once would hold up the window.
      texts.push(...pages.map((page) => JSON.stringify(page)))
    }
    const pages = `[${texts.join()}]`
    if (job.kind === 'docx') {
      const docx = await makeDocx(pages)
      isInFrame = false
      return shown.value && finishWhenLocked(saveDocx(docx, jIds))
    }
    const { print, missing } = await preparePrint(pages)
    isInFrame = false
    if (!shown.value) return null
    print()
    await reportOutcomeV1({ name: 'PDF', missing }, jIds)
    return null
  }

  /** Null when there is neither a success nor a failure to tell of, as after a cancelled dialog. */
  async function output(jIds: string[]): Promise<SaveOutcome> {
    if (jIds.length === 0) {
      showError(t('error.errorMessagePrintCountZero'))
      return false
    }
    if (job.kind !== 'zip') return runFrameOutput(jIds)
    return finishWhenLocked(exportEntriesToZip(job.linkedAccountId, jIds, job.original))
  }

  function fail() {
    // The host goes on writing an archive after the dialog has been closed; the frame does not.
    if (shown.value || job.kind === 'zip') showError()
    job.showsFrame = false
  }

  async function collectExportEntries(): Promise<void> {
    job.busy = true
    try {
      const jIds = await chosenEntries()
      if (!jIds) return
      const outcome = await output(jIds)
      if (outcome === false) return fail()
      if (outcome) showSuccess()
      shown.value = false
    } catch (error) {
      console.error('Export:', error)
      fail()
    } finally {
      isInFrame = false
      job.busy = false
    }
  }

  onScopeDispose(() => {
    if (!isInFrame || !locked.value) return
    shown.value = false
    const { linkedAccountId, kind, jId, dates, tagIds } = job
    bus.emit(AppEvent.REPEAT_EXPORT, { linkedAccountId, kind, jId, dates, tagIds })
  })

  return { job, collectExportEntries }
}
