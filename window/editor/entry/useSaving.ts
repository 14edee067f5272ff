import { until, watchDebounced, whenever } from '@vueuse/core'
import { entryOpen, savedAhead, savedInText, screenAwaited } from '@window/kit/typedAhead'
import {
  endWaiting,
  isAnyWaiting,
  isSaveWaiting,
  isWritingWaiting,
  pressWaiting,
  waitingWords,
} from '@window/kit/waitingKeys'
import { AppEvent, bus } from '@window/services/bus'
import { entryUnsaved, tellHost } from '@window/services/closing'
import { fatalError } from '@window/services/fatalError'
import { bridge, useHostMessage } from '@window/services/host/bridge'
import { dropDraft, useKeptDraft } from '@window/services/host/drafts'
import { t } from '@window/services/i18n'
import { finishWhenLocked, locked } from '@window/services/lock'
import { writeFailureKey } from '@window/services/writeFailure'
import { Dexie } from 'dexie'
import { computed, onScopeDispose, ref, shallowRef, watch, type Ref } from 'vue'
import type { EditorFrame } from '../frame/useEditorFrame'
import { savingEntry as saving } from '../keptEntry'
import type { EntryText } from '../storedEntry'
import type { Draft } from './useDraft'

/** What follows a save or a discard: the editor closes, or the whole window does. */
export interface Departure {
  postAction: 'saveAndClose' | 'saveAndExit'
  afterwards?: () => void
}

interface SavingOptions {
  draft: Draft
  frame: EditorFrame
  /** Something is on its way into the entry, such as a recording. */
  busy: Readonly<Ref<boolean>>
  problem: Ref<string>
  onClose: () => void
}

const CLOSE: Departure = { postAction: 'saveAndClose' }
const EXIT: Departure = { postAction: 'saveAndExit' }

/** In milliseconds. Later, an editor that closes would surprise whoever has gone on writing. */
const PATIENCE = 5000

/** In milliseconds, from one key of a sentence to the next. */
const PAUSE_IN_WRITING = 400

const isInText = () => !!document.activeElement?.matches('iframe[data-writing]')

const isBlank = ({ text }: EntryText) => text.replace(/<\/?(?:p|br)\b[^>]*>/g, '').trim() === ''

function reasonFor(error: unknown): string {
  // The page that tells of this one waits until the editor has closed.
  if (fatalError.value) return fatalError.value.message
  return t(writeFailureKey(error))
}

/** The ways out of the editor. None of them drops a change that the user has not given up. */
export function useSaving({ draft, frame, busy, problem, onClose }: SavingOptions) {
  const left = ref(false)
  savedInText.value = false
  /** The departure that waits for the user to choose between saving and discarding. */
  const question = shallowRef<Departure | null>(null)
  /** The departure that follows the save under way. */
  let next = CLOSE
  let needsSync = false

  const unsaved = computed(
    () => !left.value && (frame.dirty.value || draft.changed.value || busy.value || saving.value),
  )
  const canSave = computed(() => frame.loaded.value && !saving.value && !left.value)
  // An entry that opens from its draft is unsaved from the start.
  watch(unsaved, (is) => (entryUnsaved.value = is), { flush: 'sync', immediate: true })
  onScopeDispose(() => (entryUnsaved.value = false))
  watch(left, (is) => (entryOpen.value = !is), { flush: 'sync', immediate: true })
  onScopeDispose(() => (entryOpen.value = false))
  /** The lock takes the keys that wait, but not the save. */
  let later: string | undefined
  onScopeDispose(() => (later = waitingWords.value))
  const typedLater = () => later ?? waitingWords.value
  const { keepNow, forget, handOver, resume } = useKeptDraft('entry', {
    // A recorder that opens or closes changes what there is to be lost.
    changes: [frame.edits, frame.early, waitingWords, draft.changes, busy],
    read: (isLeaving) =>
      draft.snapshot({
        ...frame.readUnsaved(isLeaving),
        later: typedLater(),
        busy: busy.value,
      }),
    isUnsaved: () => unsaved.value,
  })

  // What was typed before this screen was there may be followed by no other key.
  if (frame.early.value !== '') void keepNow()
  whenever(frame.loaded, () => {
    // A text that holds up the window may do so only as it is drawn, or first read.
    requestIdleCallback(() => {
      bridge.invoke('renderer->main:entryHasOpened', undefined).catch(console.error)
    })
  })

  /** The keys that wait begin the next entry. Until its editor keeps them, this draft does. */
  async function passOnKeys(): Promise<void> {
    handOver()
    await until(() => isAnyWaiting.value || screenAwaited.value).toBe(false)
    if (!locked.value && !entryOpen.value) await dropDraft('entry')
  }

  function leave({ postAction, afterwards } = CLOSE): void {
    question.value = null
    left.value = true
    savedAhead.value = false
    const finished = typedLater() === '' ? forget() : passOnKeys()
    bridge.invoke('renderer->main:clearPickedFiles', undefined).catch(console.error)
    // By then, the next entry may have to be asked about.
    if (postAction === 'saveAndExit') void finished.then(() => tellHost({ key: 'close' }))
    else if (needsSync) bus.emit(AppEvent.REQUEST_SYNC)
    onClose()
    afterwards?.()
  }

  async function write({ postAction }: Departure): Promise<void> {
    const content = await frame.readContent(postAction)
    const textMatters = draft.id.value === null ? !isBlank(content) : frame.dirty.value
    if (!textMatters && !draft.changed.value) return
    const hasRoom = await bridge.invoke('renderer->main:hasRoomToSave', undefined)
    if (!hasRoom) throw new Dexie.QuotaExceededError('The disk is full')
    await draft.save(content, keepNow, () => {
      frame.markSaved(content)
      needsSync = true
    })
  }

  function tellOfWaiting(): void {
    const message = `${t('import.media')}: ${t('button.loading')} (${t('misc.unsavedChanges')})`
    problem.value = message
    void until(busy)
      .toBe(false)
      .then(() => {
        if (problem.value === message) problem.value = ''
      })
  }

  /** Many press the key that saves in the midst of a sentence, which is no time to close the entry. */
  async function isWritingOn(): Promise<boolean> {
    if (!isInText()) return false
    await until(isAnyWaiting).toBe(true, { timeout: PAUSE_IN_WRITING })
    return isWritingWaiting.value
  }

  async function trySaving(departure: Departure): Promise<void> {
    if (!canSave.value) return
    // A field that still has the focus hands over its text when it loses it.
    if (document.activeElement instanceof HTMLInputElement) frame.focus()
    const hasChosenToLeave = question.value !== null
    question.value = null
    next = departure
    saving.value = true
    frame.setEditable(false)
    const wasBusy = busy.value
    let goesOn = false
    try {
      await write(departure)
      // With what has arrived meanwhile.
      if (wasBusy && !busy.value) await write(departure)
      // The text waits for no picture, but the editor stays for those that are slow.
      if (busy.value) tellOfWaiting()
      else if (draft.newFiles.value.length === 0) {
        // That choice gives the focus back to the text, where a second press would begin a line.
        goesOn = !hasChosenToLeave && (await isWritingOn())
        if (!goesOn) {
          savedInText.value = !hasChosenToLeave && isInText()
          return leave(next)
        }
      } else {
        problem.value = `${t('error.errorMessageMediaUploadError')} ${t('error.errorMessageCannotWrite')}`
      }
    } catch (error) {
      console.error('Unable to save the entry', error)
      problem.value = `${reasonFor(error)} (${t('misc.unsavedChanges')})`
    } finally {
      saving.value = false
      savedAhead.value = false
    }
    frame.setEditable(true)
    await frame.resume()
    void pressWaiting()
    if (goesOn && next.postAction === 'saveAndExit') question.value = next
  }

  const save = (departure = CLOSE) => finishWhenLocked(trySaving(departure))

  function requestLeave(departure = CLOSE): void {
    if (saving.value) next = departure
    else if (left.value) return
    else if (unsaved.value) question.value = departure
    else leave(departure)
  }

  /**
   * A line is written, something chosen for it, or a picture pasted, and Done or its key pressed, sooner than any of it
   * is there.
   */
  async function saveOnceThere(): Promise<void> {
    await until(frame.loaded).toBe(true)
    await until(frame.early).toBe('')
    await until(busy).toBe(false, { timeout: PATIENCE })
    // Whoever has asked to leave meanwhile decides about what is not there yet. Otherwise they leave after the save.
    if (busy.value && question.value) endWaiting()
    else await save(question.value ?? CLOSE)
  }

  whenever(() => savedAhead.value && !left.value, saveOnceThere, { flush: 'sync', immediate: true })
  const isStuck = computed(() => isSaveWaiting.value && !saving.value && !left.value)
  watchDebounced(isStuck, (is) => is && endWaiting(), { debounce: 2 * PATIENCE, immediate: true })
  useHostMessage('main->renderer:closeRefused', () => {
    if (unsaved.value) requestLeave(EXIT)
  })

  return {
    saving,
    left,
    canSave,
    question,
    save,
    leave,
    requestLeave,
    forgetDraft: forget,
    resumeDraft: resume,
  }
}
