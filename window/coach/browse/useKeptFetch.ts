import { useIntervalFn, useOnline, whenever } from '@vueuse/core'
import { onActivated, onDeactivated, ref, shallowRef } from 'vue'

const ASK_AGAIN_MS = 10_000

/**
 * A file of the catalogue on a page that is kept as long as the window. A failure would last as
 * long, so that file is asked for again when the page or the network comes back, and from time to
 * time: the network says that it is back before it can be used.
 */
export function useKeptFetch<Result>(fetchFile: () => Promise<Result | undefined>) {
  const result = shallowRef<Result>()
  const failed = ref(false)

  async function ask(): Promise<void> {
    const found = await fetchFile()
    result.value ??= found
    failed.value = result.value === undefined
  }

  async function load(): Promise<void> {
    failed.value = false
    await ask()
  }

  const retry = () => failed.value && load()
  const asking = useIntervalFn(() => failed.value && ask(), ASK_AGAIN_MS)
  onDeactivated(asking.pause)
  onActivated(() => {
    asking.resume()
    void retry()
  })
  whenever(useOnline(), retry)

  return { result, failed, load }
}
