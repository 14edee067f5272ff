import { computed, reactive, ref, shallowReactive, shallowRef } from 'vue'
import type { IsCurrent } from '../core/scope'
import { readTotems } from './catalogClient'
import { DEFAULT_STAGE, type CatalogHead, type Totem } from './totem'

/** Outlives the page: on a later visit the placed totems need no call. */
const cache = shallowReactive(new Map<string, Totem>())

/** The totems that are known, and the stage on which they stand. */
export function useTotems() {
  const head = shallowRef<CatalogHead>()
  /** The saved room's number of sections, used until the head of the catalogue has been read. */
  const savedSectionCount = ref(DEFAULT_STAGE.sectionCount)
  const sectionCount = computed(() => head.value?.stage.sectionCount ?? savedSectionCount.value)

  function remember(totems: Totem[]) {
    for (const totem of totems) cache.set(totem.id, totem)
  }

  /** Answers whether the catalogue had any of them. */
  async function fetchTotemsById(ids: string[], isWanted: IsCurrent): Promise<boolean> {
    const totems = await readTotems(ids, sectionCount.value)
    if (isWanted()) remember(totems)
    return totems.length > 0
  }

  return reactive({
    head,
    savedSectionCount,
    sectionCount,
    stageFloor: computed(() => (head.value?.stage ?? DEFAULT_STAGE).floor),
    find: (id: string) => cache.get(id),
    remember,
    fetchTotemsById,
  })
}

export type Totems = ReturnType<typeof useTotems>
