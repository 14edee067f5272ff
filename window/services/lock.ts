import { ref, shallowReactive, watch } from 'vue'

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

/** For the system's dialogs, which stay open over the lock: a reload would drop what is chosen there. */
export function outlastLock<T>(choice: Promise<T>): Promise<T> {
  const stop = watch(locked, () => void finishWhenLocked(choice), { flush: 'sync' })
  choice.then(stop, stop)
  return choice
}

export const hasUnfinishedWork = (): boolean => unfinished.size > 0
