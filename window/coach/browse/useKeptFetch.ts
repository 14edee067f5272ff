import { useOnline, whenever } from '@vueuse/core'
import { onActivated, ref, shallowRef } from 'vue'

/**
 * A file of the catalogue on a page that is kept as long as the window. A failure would last as
 * long, so that file is asked for again when the page or the network comes back.
 */
export function useKeptFetch<Result>(fetchFile: () => Promise<Result | undefined>) {
  const result = shallowRef<Result>()
  const failed = ref(false)

  async function load(): Promise<void> {
    failed.value = false
    result.value = await fetchFile()
    failed.value = result.value === undefined
  }

  const retry = () => failed.value && load()
  onActivated(retry)
  whenever(useOnline(), retry)

  return { result, failed, load }
}
