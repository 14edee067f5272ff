import { t } from '@window/services/i18n'
import { computed, reactive, ref } from 'vue'
import { fieldsOf, ID_PATTERN, matching, textOf, type Fields } from '../core/checks'
import { callAsUser } from '../core/functionsClient'
import { errorNotice } from '../core/notices'
import type { IsCurrent, Scope } from '../core/scope'
import { useUnsentChanges } from '../core/useUnsentChanges'
import type { Wallet } from '../gems/useWallet'
import { photoSchema } from '../room/roomRecords'
import type { Room } from '../room/useRoom'
import { DEFAULT_WALLPAPER_ID } from '../totems/totem'
import type { Totems } from '../totems/useTotems'
import { readOfflineRoom, writeOfflineRoom } from './offlineRoom'
import { loadAnswer } from './preferenceAnswers'
import { checkRoom, totemIdsOf, type SavedRoom } from './preferenceCodec'
import { applyChange, changeBetween, type KnownRoom } from './roomChange'
import { missingChange, PREFERENCES_PATH, savedRoomIn, unsentRooms } from './unsentRooms'

const EMPTY_ROOM: KnownRoom = { ids: [], positions: {} }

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

/** Loads and saves the mascot and the room: what the service has, with what it has yet to be told. */
export function usePreferences(dependencies: Dependencies) {
  const { scope, drive, totems, room, wallet, mascots, books } = dependencies
  const loading = ref(false)
  /**
   * Whether the room on show comes from the service. Until then nobody knows what a change of it
   * would do to the user's room.
   */
  const resolved = ref(false)
  let pending: PendingPreference | undefined
  /** The room of the latest save, or as it came. The next save sends what differs from it. */
  let known = EMPTY_ROOM
  // The room is the user's, whichever journal is selected by the time of the answer.
  const { send, save } = useUnsentChanges(unsentRooms, drive, wallet.takeBalance)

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
    const { furnishing } = room
    const mascotId = mascots.activeId()
    const change = {
      ...changeBetween(known, furnishing),
      mascotId: mascotId === known.mascotId ? undefined : mascotId,
      sectionCount: totems.sectionCount,
    }
    const ids = furnishing.instances.map(({ id }) => id)
    known = { ids, positions: furnishing.positions, mascotId }
    await save(change)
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
    if (reply.exists) {
      // Also a second wallpaper, which is not shown, and so goes with the next change. What the
      // catalogue lacks stays, in case it returns.
      const entries = saved.instances.filter(({ totemId }) => totems.find(textOf(totemId) ?? ''))
      const ids = entries.flatMap(({ id }) => textOf(id) ?? [])
      known = { ids, positions: room.furnishing.positions, mascotId: mascots.activeId() }
    }
    resolved.value = true
    books.applySavedBooks(reply.books)
    const isAllRetired = saved.instances.length > 0 && room.instances.length === 0
    if (isAllRetired) reportLoadFailure()
    else if (reply.exists) writeOfflineCopy()
    else return void saveZuzoPreference()
    void send()
  }

  /** Also tried again from time to time, when only the attempt on opening the page tells of a failure. */
  async function applyPendingPreference(): Promise<void> {
    const waiting = pending
    if (!waiting?.isCurrent()) return
    const { reply, saved, mascotId } = waiting
    // A mascot that the full list lacks has been retired, and the default takes its place.
    const hasMascot = mascots.knows(mascotId) || mascots.fullListLoaded
    if (hasMascot) mascots.activateMascot(mascotId)
    const hasTotems = await fetchTotemsOf(waiting)
    if (pending !== waiting || !waiting.isCurrent()) return
    if (!hasTotems) {
      if (reply && loading.value) reportLoadFailure()
      return
    }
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
    // The answer may be older than a save that ends before it.
    const unsent = unsentRooms.of(drive.uid)
    const reply = await callAsUser(`${PREFERENCES_PATH}/get`, loadAnswer).catch(() => undefined)
    if (!isCurrent()) return
    if (reply) wallet.takeHoldings(reply)
    else reportLoadFailure()

    const preference = reply?.exists ? fieldsOf(reply.preference) : undefined
    const missing = reply?.exists ? missingChange(drive.uid, reply, unsent) : unsent
    if (missing && !unsentRooms.of(drive.uid)) unsentRooms.add(drive.uid, missing)
    const mascotId = matching(missing?.mascotId ?? preference?.mascotId, ID_PATTERN)
    const found = savedRoomIn(reply, drive.uid)
    const saved = reply && missing ? applyChange(found, missing) : found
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
    known = EMPTY_ROOM
    room.clear()
    wallet.clear()
    if (drive.uid && totems.head) show(readOfflineRoom(drive.uid))
  }

  return reactive({
    loading,
    resolved,
    saving: computed(() => unsentRooms.isSending(drive.uid)),
    loadZuzoPreference,
    applyPendingPreference,
    resolveRoom,
    saveZuzoPreference,
    writeOfflineCopy,
    resetRoomState,
  })
}

export type Preferences = ReturnType<typeof usePreferences>
