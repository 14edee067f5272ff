/*
 * Turns the live session's metadata into the text and emoji shown while the companion works. The
 * current activity becomes a candidate, a synchronous watcher queues it, and advance() moves the
 * queue along at most once a second. When no activity is on show, the text falls back to a
 * sentence made from the status and the mascot's name.
 */
import { t } from '@window/services/i18n'
import { computed, onScopeDispose, reactive, shallowRef, watch } from 'vue'
import type { ZuzoLiveSession } from '../conversation/useLiveSession'

const SHORTEST_SHOWING_MS = 1000

interface ZuzoActivityItem {
  key: string
  text: string
  emoji?: string
}

/** What the companion is doing. Activities queue up, so that each can be read. */
export function useActivity(
  live: Pick<ZuzoLiveSession, 'working' | 'conversationMetadata'>,
  mascotName: () => string,
) {
  const shown = shallowRef<ZuzoActivityItem>()
  let activityQueue: ZuzoActivityItem[] = []
  /** Runs for as long as the shown activity must stay. */
  let timer: ReturnType<typeof setTimeout> | undefined

  const candidate = computed(() => {
    const { sequence, code, emoji, text } = live.conversationMetadata?.activity ?? {}
    if (!live.working || !text) return undefined
    // The key tells activities apart, so the same text under a new sequence counts as a new
    // activity.
    return { key: [sequence, code, emoji, text].join(':'), text, emoji }
  })

  function advance() {
    timer = undefined
    // The last activity stays without a timer while it is still the current one. Once the
    // candidate changes, the watcher calls advance() again.
    if (activityQueue.length === 0 && shown.value?.key === candidate.value?.key) return
    shown.value = activityQueue.shift()
    if (shown.value) timer = setTimeout(advance, SHORTEST_SHOWING_MS)
  }

  // The synchronous flush catches each write. With the default flush, two activities written in
  // one tick would merge and the first would never be seen.
  watch(
    candidate,
    (item) => {
      const isKnown = [shown.value, ...activityQueue].some((known) => known?.key === item?.key)
      if (item && !isKnown) activityQueue.push(item)
      // A running timer means the shown activity has not had its second yet; advance() then picks
      // up the queue when the timer ends.
      if (!timer) advance()
    },
    { flush: 'sync' },
  )

  function clear() {
    clearTimeout(timer)
    timer = undefined
    activityQueue = []
    shown.value = undefined
  }

  onScopeDispose(clear)

  const activityText = computed(() => {
    // The activity on show outlasts the work if its second is not over yet.
    if (shown.value) return shown.value.text
    if (!live.working) return ''
    const name = mascotName()
    const status = live.conversationMetadata?.status
    if (status === 'reading') return t('zuzo.activity.reading', { name })
    return t(status === 'typing' ? 'zuzo.activity.writing' : 'zuzo.activity.thinking', { name })
  })
  const activityEmoji = computed(
    () => shown.value?.emoji ?? live.conversationMetadata?.statusEmoji ?? '💭',
  )

  return reactive({ activityText, activityEmoji, clear })
}
