import { promiseTimeout } from '@vueuse/core'
import { useMainStore } from '@window/services/mainStore'
import type { Table } from 'dexie'
import { onScopeDispose, shallowRef, watch, type ShallowRef, type WatchSource } from 'vue'
import { useEntryChanges } from './useEntryChanges'

/** A database that was damaged may need a moment before it answers. */
const RETRIED_AFTER_MS = 1000

/** A sync writes several times a second, and has to wait while the database answers. */
const PAUSE_PER_ANSWER = 4
const LONGEST_PAUSE_MS = 1000

/**
 * The latest answer of the selected journal, undefined until there is one. It is asked again after each
 * change of an entry, or of the tables given. For long answers, of which a live query would remember every row.
 */
export function useEntriesAnswer<T>(
  ask: (journal: string) => Promise<T>,
  sources: WatchSource[] = [],
  tablesOf?: (journal: string) => Table[],
): Readonly<ShallowRef<T | undefined>> {
  const store = useMainStore()
  const latest = shallowRef<T>()
  let [asked, shown] = [0, 0]
  let isOver = false
  let isDue = false
  let pause: Promise<unknown> = Promise.resolve()

  async function follow(): Promise<void> {
    const turn = ++asked
    const journal = store.selectedLinkedAccountId
    try {
      const answer = await ask(journal)
      if (turn < shown || journal !== store.selectedLinkedAccountId) return
      shown = turn
      latest.value = answer
    } catch (error) {
      console.error('Entries:', error)
      await promiseTimeout(RETRIED_AFTER_MS)
      if (turn === asked && !isOver) await follow()
    }
  }

  /** At once, unless there has just been an answer. */
  async function followChange(): Promise<void> {
    if (isDue) return
    isDue = true
    await pause
    isDue = false
    const start = performance.now()
    const pauseAfterAnswer = () =>
      promiseTimeout(Math.min(PAUSE_PER_ANSWER * (performance.now() - start), LONGEST_PAUSE_MS))
    pause = follow().then(pauseAfterAnswer)
  }

  // Another journal's entries must not stand under this one's name.
  watch(
    () => store.selectedLinkedAccountId,
    () => (latest.value = undefined),
  )
  watch([() => store.selectedLinkedAccountId, ...sources], follow, { immediate: true })
  useEntryChanges(() => void followChange(), tablesOf)
  onScopeDispose(() => (isOver = true))
  return latest
}
