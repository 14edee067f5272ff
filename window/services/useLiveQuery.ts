import { liveQuery } from 'dexie'
import { shallowRef, watch, type ShallowRef, type WatchSource } from 'vue'

/**
 * The latest result of a database query, which runs again whenever a row it read changes (also
 * in the sync worker) and whenever one of `sources` does. The previous result stays until the
 * next arrives. Rows are not made reactive, so they can be written back as they are.
 */
export function useLiveQuery<T, Initial extends T | null | undefined = T>(
  query: () => T | Promise<T>,
  initial: Initial,
  sources: WatchSource[] = [],
): Readonly<ShallowRef<T | Initial>> {
  const result: ShallowRef<T | Initial> = shallowRef(initial)
  watch(
    sources,
    (_values, _previous, onCleanup) => {
      let [asked, shown] = [0, 0]
      const show = ({ turn, value }: { turn: number; value: T }) => {
        if (turn > shown) [shown, result.value] = [turn, value]
      }
      const subscription = liveQuery(async () => {
        const answer = { turn: ++asked, value: await query() }
        // Dexie keeps back what it has read while rows were written, which is all through a long sync.
        setTimeout(() => !subscription.closed && show(answer))
        return answer
      }).subscribe({ next: show, error: (error) => console.error('Live query:', error) })
      onCleanup(() => subscription.unsubscribe())
    },
    { immediate: true },
  )
  return result
}
