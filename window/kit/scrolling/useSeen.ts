import {
  useIntersectionObserver,
  type MaybeComputedElementRef,
  type UseIntersectionObserverOptions,
} from '@vueuse/core'
import { ref, type Ref } from 'vue'

/** Becomes true when the element first comes near the screen, and stays so when it leaves. */
export function useSeen(
  element: MaybeComputedElementRef,
  options: UseIntersectionObserverOptions = { rootMargin: '200px' },
): Readonly<Ref<boolean>> {
  const seen = ref(false)
  const { stop } = useIntersectionObserver(
    element,
    (changes) => {
      if (!changes.some(({ isIntersecting }) => isIntersecting)) return
      seen.value = true
      stop()
    },
    options,
  )
  return seen
}
