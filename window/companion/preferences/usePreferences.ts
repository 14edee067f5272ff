import { t } from '@window/services/i18n'
import { computed, onScopeDispose, reactive, ref } from 'vue'
import { fieldsOf, ID_PATTERN, matching, type Fields } from '../core/checks'
import { callAsUser, prepareCallAsUser } from '../core/functionsClient'
import { errorNotice } from '../core/notices'
import type { IsCurrent, Scope } from '../core/scope'
import { usePause } from '../core/usePause'
import type { Wallet } from '../gems/useWallet'
import { photoSchema } from '../room/roomRecords'
import type { Room } from '../room/useRoom'
import { DEFAULT_WALLPAPER_ID } from '../totems/totem'
import type { Totems } from '../totems/useTotems'
import { readOfflineRoom, writeOfflineRoom } from './offlineRoom'
import { loadAnswer, saveAnswer } from './preferenceAnswers'
import {
  buildZuzoPreference,
  checkRoom,
  savedRoomOf,
  totemIdsOf,
  type SavedRoom,
} from './preferenceCodec'

const PATH = '/user/preferences/zuzo'
/** A save has no time-out, and one that hangs must not hold the page for ever. */
const SAVES_WAIT_MS = 10_000

/** The mascot's side of the preferences. No id stands for the default mascot. */
export interface MascotChoice {
  loadMascot(id?: string): Promise<void>
  knows(id?: string): boolean
  fullListLoaded: boolean
  activateMascot(id?: string): void
  activeId(): string
}

export interface BookChoice {
  applySavedBooks(books: unknown): void
}

interface Dependencies {
  scope: Scope
  drive: { uid: string }
  totems: Totems
  room: Room
  wallet: Wallet
  mascots: MascotChoice
  books: BookChoice
}

/** An answer that waits until the mascot and the totems that it names are known. */
interface PendingPreference {
  /** Absent when the service could not be read. */
  reply?: Fields
  mascotId?: string
  saved: SavedRoom
  isCurrent: IsCurrent
}

/** Loads and saves the mascot and the room. What the service has always wins. */
export function usePreferences(dependencies: Dependencies) {
  const { scope, drive, totems, room, wallet, mascots, books } = dependencies
  const loading = ref(false)
  const queuedSaves = ref(0)
  /**
   * Whether the room on show is the one that the service has. A save sends the whole room, so
   * until then it would replace the user's room with an empty or an outdated one.
   */
  const resolved = ref(false)
  let pending: PendingPreference | undefined
  let saveQueue: Promise<unknown> = Promise.resolve()
  let isPageThere = true
  const pause = usePause()

  const reportLoadFailure = () => errorNotice(t('zuzo.errors.preferencesLoadFailed'))
  const reportSaveFailure = () => errorNotice(t('zuzo.errors.preferencesSaveFailed'))

  function show(saved: SavedRoom) {
    totems.savedSectionCount = saved.sectionCount
    room.furnish(checkRoom(saved, totems.find))
  }

  function writeOfflineCopy() {
    if (resolved.value) writeOfflineRoom(drive.uid, room.furnishing, totems.sectionCount)
  }

  async function saveZuzoPreference(): Promise<void> {
    if (!drive.uid) return
    if (!resolved.value) return reportSaveFailure()
    writeOfflineCopy()
    const { uid } = drive
    // The room is the user's, whichever journal is selected by the time of the answer.
    const isCurrent = () => isPageThere && drive.uid === uid
    const preference = buildZuzoPreference(mascots.activeId(), room.furnishing, totems.sectionCount)
    const send = prepareCallAsUser(`${PATH}/update`, saveAnswer, { preference })
    queuedSaves.value++
    saveQueue = saveQueue.then(send).then(
      (reply) => isCurrent() && wallet.takeBalance(reply),
      () => isCurrent() && reportSaveFailure(),
    )
    await saveQueue
    queuedSaves.value--
  }

  /** Answers whether it is known which totems of the room there are. */
  async function fetchTotemsOf({ saved, isCurrent }: PendingPreference): Promise<boolean> {
    const ids = totemIdsOf(saved)
    totems.savedSectionCount = saved.sectionCount
    if (ids.every(totems.find)) return true
    // The default wallpaper is never retired. A reply without it means that the catalogue could not
    // be read, not that the room's totems are gone.
    const wanted = [...ids, DEFAULT_WALLPAPER_ID]
    return totems.fetchTotemsById(wanted, isCurrent).catch(() => false)
  }

  function adopt(reply: Fields, saved: SavedRoom) {
    for (const [photoId, record] of Object.entries(fieldsOf(reply.photoTotems))) {
      const photo = photoSchema.safeParse(record).data
      if (photo) room.photos.set(photoId, photo)
    }
    resolved.value = true
    books.applySavedBooks(reply.books)
    const isAllRetired = saved.instances.length > 0 && room.instances.length === 0
    // The saved room is left alone, in case its totems return, until the user furnishes it anew.
    if (isAllRetired) reportLoadFailure()
    else if (reply.exists) writeOfflineCopy()
    else void saveZuzoPreference()
  }

  async function applyPendingPreference(): Promise<void> {
    const waiting = pending
    if (!waiting?.isCurrent()) return
    const { reply, saved, mascotId } = waiting
    // A mascot that the full list lacks has been retired, and the default takes its place.
    const hasMascot = mascots.knows(mascotId) || mascots.fullListLoaded
    if (hasMascot) mascots.activateMascot(mascotId)
    const hasTotems = await fetchTotemsOf(waiting)
    if (pending !== waiting || !waiting.isCurrent()) return
    if (!hasTotems) return reply && reportLoadFailure()
    if (!hasMascot) {
      const wanted = totemIdsOf(saved).map(totems.find)
      room.interimWallpaper = wanted.find((totem) => totem?.kind === 'wallpaper')
      return
    }
    pending = undefined
    show(saved)
    if (reply) adopt(reply, saved)
  }

  async function loadZuzoPreference(): Promise<void> {
    const isCurrent = scope.drive.capture()
    loading.value = true
    // A read that overtook them would show an older room, which the next change would then save.
    if (queuedSaves.value > 0) await Promise.race([saveQueue, pause(SAVES_WAIT_MS)])
    const reply = await callAsUser(`${PATH}/get`, loadAnswer).catch(() => undefined)
    if (!isCurrent()) return
    if (reply) wallet.takeHoldings(reply)
    else reportLoadFailure()

    const preference = reply?.exists ? fieldsOf(reply.preference) : undefined
    const mascotId = matching(preference?.mascotId, ID_PATTERN)
    const saved = preference ? savedRoomOf(preference) : readOfflineRoom(drive.uid)
    await mascots.loadMascot(mascotId)
    if (!isCurrent()) return
    pending = { reply, mascotId, saved, isCurrent }
    await applyPendingPreference()
    if (isCurrent()) loading.value = false
  }

  /** Another attempt at a room that could not be read, before the user sets out to change it. */
  async function resolveRoom(): Promise<void> {
    if (resolved.value || loading.value || !drive.uid) return
    await loadZuzoPreference()
  }

  function resetRoomState() {
    pending = undefined
    resolved.value = false
    loading.value = false
    room.clear()
    wallet.clear()
    if (drive.uid && totems.head) show(readOfflineRoom(drive.uid))
  }

  onScopeDispose(() => (isPageThere = false))

  return reactive({
    loading,
    resolved,
    saving: computed(() => queuedSaves.value > 0),
    loadZuzoPreference,
    applyPendingPreference,
    resolveRoom,
    saveZuzoPreference,
    writeOfflineCopy,
    resetRoomState,
  })
}

export type Preferences = ReturnType<typeof usePreferences>
