import { ref, shallowReactive } from 'vue'

/** While this holds, nothing of the journal is in the document. */
export const locked = ref(false)

const unfinished = shallowReactive(new Set<Promise<unknown>>())

/** Work that a reload or the window's end would cut off. It goes on in a locked window, without its dialog. */
export function finishWhenLocked<T>(work: Promise<T>): Promise<T> {
  // Whoever waits for the work reports first how it has ended.
  const done = () => setTimeout(() => unfinished.delete(work))
  unfinished.add(work)
  work.then(done, done)
  return work
}

export const hasUnfinishedWork = (): boolean => unfinished.size > 0
