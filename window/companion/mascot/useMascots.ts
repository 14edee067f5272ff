/*
 * Keeps the known mascots and the one on stage, and loads more on request. The catalogue and
 * default id are shared by every use of this module, while the active mascot, loading state and
 * failure flag belong to one page. Loads pass through track(), which counts them and turns a
 * rejection into a flag; their results are stored only while the page is still there.
 */
import { computedAsync } from '@vueuse/core'
import { t } from '@window/services/i18n'
import { computed, onScopeDispose, reactive, ref, shallowRef, watch } from 'vue'
import { ID_PATTERN, matching } from '../core/checks'
import type { CompanionEvents } from '../core/events'
import { companionLocale } from '../core/locale'
import { isReactionKey } from '../core/records'
import { createCounter } from '../core/scope'
import { measureBottomInset } from '../stage/bottomInset'
import { mascotClipPoster, mascotClipSource } from './clipFiles'
import { fetchMascot, fetchMascotCatalogue } from './mascotCatalogue'
import type { Mascot } from './mascotRecord'

// These two outlast the page, so that coming back to it fetches nothing.
const catalogue = shallowRef<Mascot[]>([])
const defaultId = ref('bear')

const find = (id: string) => catalogue.value.find((mascot) => mascot.id === id)

/** The mascots that are known, and the one on the stage. No load rejects. */
export function useMascots(events: CompanionEvents) {
  const active = shallowRef<Mascot>()
  const loadsUnderWay = ref(0)
  const failed = ref(false)
  const fullListLoaded = ref(false)
  const page = createCounter()
  const listLoads = createCounter()
  // Captured at the start and outdated by page.next on disposal, so a late reply leaves the shared
  // catalogue alone.
  const isPageThere = page.capture()

  const poster = computed(() => (active.value ? mascotClipPoster(active.value) : ''))

  function activateMascot(id = defaultId.value) {
    // Tries the wanted mascot, then the default one, and otherwise keeps what is on stage, so an
    // empty catalogue does not clear it.
    active.value = find(id) ?? find(defaultId.value) ?? active.value
  }

  async function track(load: () => Promise<void>) {
    // A count rather than a flag, because loads can overlap: the first to finish must not end the
    // loading state of the second.
    loadsUnderWay.value++
    failed.value = false
    await load().catch(() => (failed.value = true))
    loadsUnderWay.value--
  }

  async function loadMascotCatalogue() {
    const isLatest = listLoads.next()
    await track(async () => {
      const loaded = await fetchMascotCatalogue()
      // An older list load may answer last, for instance after a change of language, and must not
      // replace the newer list.
      if (!isPageThere() || !isLatest()) return
      catalogue.value = loaded.mascots
      defaultId.value = loaded.defaultId
      fullListLoaded.value = true
      // Activating the same id again swaps the old record for the newly loaded one. Without an
      // active mascot, the default is taken.
      activateMascot(active.value?.id)
    })
    // Sent after a failed load too, so listeners must not take it as proof that there is a list.
    if (isPageThere()) events.emit('mascotsLoaded')
  }

  async function loadMascot(wantedId?: string) {
    // A missing or malformed id means the default mascot.
    const id = matching(wantedId, ID_PATTERN) ?? defaultId.value
    if (find(id)) return activateMascot(id)
    await track(async () => {
      const mascot = await fetchMascot(id)
      if (!isPageThere()) return
      // The filter keeps ids unique when two loads of the same mascot overlap.
      catalogue.value = [...catalogue.value.filter((known) => known.id !== id), mascot]
      activateMascot(id)
    })
  }

  function posterClip() {
    const mascot = active.value
    return mascot && { ...mascotClipSource(mascot, mascot.playback.poster), poster: poster.value }
  }

  // A fresh load is needed here, since names and messages come in the language they were asked
  // for.
  watch(companionLocale, loadMascotCatalogue)
  onScopeDispose(page.next)

  return reactive({
    catalogue,
    active,
    loading: computed(() => loadsUnderWay.value > 0),
    failed,
    fullListLoaded,
    /** The share of the picture's height that is empty below the mascot's feet. */
    bottomInset: computedAsync(() => measureBottomInset(poster.value), 0),
    name: () => active.value?.name ?? t('zuzo.name'),
    // A key that is no known reaction gets the 'unknown' message, and without a mascot the text is
    // empty.
    reactionMessageText: (key: string) =>
      active.value?.reactionMessages[isReactionKey(key) ? key : 'unknown'] ?? '',
    knows: (id = defaultId.value) => !!find(id),
    activeId: () => active.value?.id ?? defaultId.value,
    posterClip,
    activateMascot,
    loadMascot,
    loadMascotCatalogue,
  })
}

export type Mascots = ReturnType<typeof useMascots>
