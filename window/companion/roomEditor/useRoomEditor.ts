/*
 * Opens and closes the editor and orders the loading of its contents: the catalogue head if
 * needed, then the room, then the chosen category's first page, and last the flag that marks the
 * preview as ready. A counter marks each opening, and the later steps ask whether theirs still
 * stands, so closing or reopening stops a load between two steps. Closing also ends arranging and
 * placing.
 */
import { onScopeDispose, reactive, ref, watch } from 'vue'
import { companionLocale } from '../core/locale'
import { createCounter } from '../core/scope'
import type { Preferences } from '../preferences/usePreferences'
import type { Room } from '../room/useRoom'
import type { Arranging } from './useArranging'
import type { Categories } from './useCategories'
import type { Placing } from './usePlacing'

interface Dependencies {
  room: Room
  categories: Categories
  preferences: Preferences
  arranging: Arranging
  placing: Placing
}

/** Opens and closes the room editor, and has what it shows loaded. */
export function useRoomEditor({ room, categories, preferences, arranging, placing }: Dependencies) {
  const open = ref(false)
  const previewReady = ref(false)
  const openings = createCounter()

  async function load(withHead: boolean) {
    const isCurrent = openings.capture()
    if (withHead) await categories.loadTotemCatalog(room.instances.map(({ totemId }) => totemId))
    if (isCurrent()) await preferences.resolveRoom()
    if (isCurrent()) await categories.loadTotemCategoryPage(categories.chosen)
    if (isCurrent()) previewReady.value = true
  }

  /** Left until the dialog has finished opening, whose animation it would disturb. */
  async function prepareRoomEditor() {
    if (open.value) await load(categories.needsHead)
  }

  function dropEditorState() {
    openings.next()
    arranging.end()
    placing.end()
  }

  function startAfresh() {
    dropEditorState()
    // Closing alone leaves this flag set; only a fresh start clears it.
    previewReady.value = false
  }

  function openRoomEditor() {
    startAfresh()
    open.value = true
  }

  // The sync flush makes the opening stale in the same step as the closing, before a waiting load
  // can go on.
  watch(open, (isOpen) => isOpen || dropEditorState(), { flush: 'sync' })
  watch(companionLocale, () => open.value && load(true))
  onScopeDispose(openings.next)

  return reactive({
    open,
    previewReady,
    openRoomEditor,
    prepareRoomEditor,
    startAfresh,
    retry: () => load(true),
  })
}
