import type { AwaitedPick, PickedFilesResult } from '@shared/channels/files'
import { fileExtension, MediaLimits, mimeTypeForExtension } from '@shared/journal/mediaTypes'
import { until } from '@vueuse/core'
import { AppEvent, bus } from '@window/services/bus'
import { bridge } from '@window/services/host/bridge'
import { keepOpenDrafts } from '@window/services/host/drafts'
import { t } from '@window/services/i18n'
import { outlastLock } from '@window/services/lock'
import { computed, onUnmounted, ref } from 'vue'
import type { Draft } from '../entry/useDraft'
import { storeCutOff, storeRecording } from '../storeRecording'

type Picked = PickedFilesResult & Partial<Pick<AwaitedPick, 'names'>>

export type MediaPicker = ReturnType<typeof useMediaPicker>

const { MEDIA_COUNT_LIMIT, MAX_MEDIA_FILE_SIZE_MB } = MediaLimits
const EXTENSIONS = [...MediaLimits.STATIC_IMAGE_TYPES, ...MediaLimits.ANIMATED_IMAGE_TYPES]
const MIME_TYPES = EXTENSIONS.map(mimeTypeForExtension)
/** The host makes JPEG of them. Not every system knows their type. */
const HEIC_EXTENSIONS = ['heic', 'heif']

function isAttachable({ name, type }: File): boolean {
  return MIME_TYPES.includes(type) || HEIC_EXTENSIONS.includes(fileExtension(name))
}

function messageFor(errorCode: string): string {
  switch (errorCode) {
    case 'exceed_file_size':
      return t('import.attachFilesSizeLimit', { fileSize: `${MAX_MEDIA_FILE_SIZE_MB} MB` })
    case 'exceed_files_count':
      return t('import.attachFilesCountLimit', { count: MEDIA_COUNT_LIMIT })
    case 'cannot_write':
      return t('error.errorMessageCannotWrite')
    case 'cannot_read':
      return t('error.errorMessageReadImportFile')
    default:
      return `${t('error.errorMessageDefault')} (${errorCode})`
  }
}

function problemOf({ errorCode, names }: Picked): string {
  if (!errorCode) return ''
  return messageFor(errorCode) + (names ? ` (${names.join(', ')})` : '')
}

/** One that fails does not cost the others. */
async function takeBytes(file: File): Promise<Picked> {
  const pick = { status: true, errorCode: null, metadata: null }
  try {
    // A `File` from the editor's frame is not one of this window's, and the bridge carries the bytes only of a
    // blob that is.
    const address = await storeRecording(new Blob([file], { type: file.type }), file.name)
    return { ...pick, filePaths: [address] }
  } catch (error) {
    console.error('Unable to attach a file', error)
    return { ...pick, status: false, errorCode: 'cannot_read', filePaths: [], names: [file.name] }
  }
}

/** Also those of an editor that the lock has taken away: the system's dialog stays open over it. */
const requests = new Set<Promise<Picked[]>>()

/** Brings files into the draft: picked, dropped or recorded. `showProblem('')` clears a message. */
export function useMediaPicker(draft: Draft, showProblem: (message: string) => void) {
  const copying = ref(0)
  const recorder = ref<'camera' | 'microphone' | null>(null)
  const busy = computed(() => copying.value > 0 || recorder.value !== null)

  let isGone = false

  async function receive(request: Promise<Picked[]>): Promise<void> {
    copying.value++
    showProblem('')
    requests.add(outlastLock(request))
    // It tells the next editor to ask for them.
    void keepOpenDrafts()
    try {
      const picks = await request
      // The host has them ready for the next editor.
      if (isGone) return
      const problem = picks.map(problemOf).join(' ').trim()
      // That of another pick may stand there.
      if (problem) showProblem(problem)
      const metadata = picks.find((pick) => pick.metadata)?.metadata
      if (metadata) bus.emit(AppEvent.HANDLE_EDITOR_METADATA, metadata)
      const arrived = picks.flatMap(({ filePaths }) => filePaths)
      draft.newFiles.value = [...new Set([...draft.newFiles.value, ...arrived])]
      await keepOpenDrafts()
      for (const { filePaths } of picks) {
        await bridge.invoke('renderer->main:forgetPick', { filePaths })
      }
    } catch (error) {
      console.error('Unable to attach files', error)
      showProblem(t('error.errorMessageReadImportFile'))
    } finally {
      requests.delete(request)
      copying.value--
    }
  }

  onUnmounted(() => (isGone = true))

  function pick(): Promise<void> {
    const picked = bridge.invoke('renderer->main:pickFiles', {
      exts: [...EXTENSIONS, ...HEIC_EXTENSIONS],
      title: t('saveDialog.title'),
      selectBtnLabel: t('button.select'),
      filterNameExt: t('import.imageVideoAudioFiles'),
      filesCount: draft.filesCount.value,
    })
    return receive(picked.then((pick) => (pick ? [pick] : [])))
  }

  async function drop(files: File[]): Promise<void> {
    if (!files.every(isAttachable)) {
      return showProblem(t('import.fileTypesSupport'))
    }
    if (draft.filesCount.value + files.length > MEDIA_COUNT_LIMIT) {
      return showProblem(messageFor('exceed_files_count'))
    }
    const copy = async () => {
      const picks: Picked[] = []
      const filePaths: string[] = []
      for (const file of files) {
        const path = await bridge.pathForFile(file)
        // A picture dragged out of a web page has no path.
        if (path) filePaths.push(path)
        else picks.push(await takeBytes(file))
      }
      const filesCount = draft.filesCount.value + picks.length
      picks.push(await bridge.invoke('renderer->main:pickedFiles', { filePaths, filesCount }))
      return picks
    }
    await receive(copy())
  }

  async function record(device: NonNullable<typeof recorder.value>): Promise<void> {
    // The last one stays, though hidden, until its recording is in the entry.
    await until(recorder).toBeNull({ flush: 'post' })
    if (draft.filesCount.value < MEDIA_COUNT_LIMIT) recorder.value = device
    else showProblem(messageFor('exceed_files_count'))
  }

  /** Rejects when the host could not convert or write it; the recorder then still has it. */
  async function keepRecording(recording: Blob): Promise<void> {
    copying.value++
    try {
      const address = await storeRecording(recording)
      // Only now: another pick may have given the draft a new list meanwhile.
      draft.newFiles.value.push(address)
    } finally {
      copying.value--
    }
  }

  async function takeUpPicks(): Promise<Picked[]> {
    await Promise.allSettled(requests)
    const filesCount = draft.filesCount.value
    return bridge.invoke('renderer->main:takeUpPicks', { filesCount })
  }

  /** To store a film takes long. */
  async function takeUpRecording(): Promise<void> {
    copying.value++
    try {
      await storeCutOff(async (address) => {
        // The lock has fallen again. The next editor takes it up.
        if (isGone) return false
        draft.newFiles.value.push(address)
        await keepOpenDrafts()
        return true
      })
    } catch (error) {
      console.error('Unable to store the recording', error)
      showProblem(t('error.errorMessageDefault'))
    } finally {
      copying.value--
    }
  }

  /** For what was on its way into the entry when that was taken away. */
  function takeUp(): void {
    void receive(takeUpPicks())
    void takeUpRecording()
  }

  async function removeNewFile(filePath: string): Promise<void> {
    draft.forgetNewFile(filePath)
    // Its date and place are no longer offered.
    if (draft.newFiles.value.length === 0) draft.offer.value = {}
    // After a crash, a draft that still had it would open without its picture, and could not be saved.
    await keepOpenDrafts()
    await bridge.invoke('renderer->main:removePickedFile', { filePath }).catch(console.error)
  }

  return {
    copying,
    recorder,
    busy,
    pick,
    drop,
    record,
    keepRecording,
    takeUp,
    removeNewFile,
  }
}
