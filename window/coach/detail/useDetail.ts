import { HttpClient } from '@window/services/remote/http'
import { shallowRef, watch } from 'vue'
import { useRouter } from 'vue-router'

/** The record of a detail page. One that cannot be fetched sends the user to the listing. */
export function useDetail<Detail>(
  id: () => string,
  fetchDetail: (client: HttpClient, id: string) => Promise<Detail | undefined>,
  listingPath: string,
) {
  const router = useRouter()
  const detail = shallowRef<Detail>()

  watch(
    id,
    async (wanted, _, onCleanup) => {
      let isWanted = true
      onCleanup(() => (isWanted = false))
      detail.value = undefined
      const fetched = await fetchDetail(new HttpClient(), wanted)
      if (!isWanted) return
      if (fetched) detail.value = fetched
      else await router.replace(listingPath)
    },
    { immediate: true },
  )

  return detail
}
