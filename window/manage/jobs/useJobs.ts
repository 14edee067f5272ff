import { useIntervalFn } from '@vueuse/core'
import type { SyncDriveJob } from '@window/accounts/clients/jobs'
import { logFailure, refusalOf } from '@window/accounts/clients/requests'
import { AppEvent, bus } from '@window/services/bus'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { http } from '@window/services/remote/http'
import { capitalize, computed, ref, shallowRef, watch } from 'vue'
import { reportFailure, showError } from '../notices'
import { saveDialogTexts } from '../saveDialogTexts'
import type { JobKind } from './jobKinds'

const REREAD_MS = 25_000

/** The jobs of one kind and one drive, read again for as long as one of them is running. */
export function useJobs(kind: JobKind, driveId: () => string) {
  /** Undefined until a read has succeeded. */
  const jobs = shallowRef<SyncDriveJob[]>()
  const visibleReads = ref(0)
  const starting = ref(false)
  let lastAsked = 0
  let lastShown = 0

  async function read() {
    const number = ++lastAsked
    try {
      const listed = await kind.list(http, driveId())
      // An overtaken list would bring back a deleted job, or hide a new one.
      if (number < lastShown) return
      lastShown = number
      jobs.value = listed
    } catch (error) {
      reportFailure('Reading the jobs', error)
    }
  }

  async function load() {
    visibleReads.value++
    await read()
    visibleReads.value--
  }

  const rereading = useIntervalFn(read, REREAD_MS, { immediate: false })
  watch(
    () => jobs.value?.some(({ status }) => status === 'pending'),
    (isRunning) => (isRunning ? rereading.resume() : rereading.pause()),
  )

  /** Answers whether the service took the job. */
  async function start(initiate: () => Promise<unknown>): Promise<boolean> {
    starting.value = true
    try {
      await initiate()
      void load()
      return true
    } catch (error) {
      const key = kind.refusals?.get(refusalOf(error) ?? '')
      reportFailure('Starting a job', error, key && t(key))
      return false
    } finally {
      starting.value = false
    }
  }

  async function remove(job: SyncDriveJob) {
    try {
      await kind.remove(http, driveId(), job.id)
      await load()
    } catch (error) {
      reportFailure('Deleting a job', error)
    }
  }

  async function download(job: SyncDriveJob, url: string) {
    const ext = kind.extensionOf(job)
    const request = {
      ...saveDialogTexts(ext),
      url,
      name: job.title || job.id,
      filterNameExt: t('saveDialog.filterNameExt', { ext: capitalize(ext) }),
      filterNameAll: t('saveDialog.filterNameAll'),
    }
    const isSaved = await bridge.invoke('renderer->main:saveFile', request).catch(logFailure)
    // Without a word, a backup that failed would be taken for a saved one.
    if (!kind.reportsDownloads && (isSaved || isSaved === null)) return
    if (!isSaved) return showError()
    bus.emit(AppEvent.SHOW_APP_SNACKBAR, { type: 'success', message: t('success.successTitle') })
  }

  const loading = computed(() => visibleReads.value > 0)
  return { jobs, loading, starting, load, start, remove, download }
}
