/*
 * Holds the state behind browsing the catalogue: the chosen category, one growing listing per
 * category and the state of the latest head read. Choosing a category reads its first page unless
 * that is already there or on its way, and further pages are asked for explicitly and appended.
 * Listings hold only ids, which are resolved through the shared totems store, so a page is
 * remembered there before its ids are added. A new head discards all listings and a changed
 * inventory discards its own, and page reads under way then drop their results.
 */
import { t } from '@window/services/i18n'
import { computed, onScopeDispose, reactive, ref, watch } from 'vue'
import { createCounter } from '../core/scope'
import type { Wallet } from '../gems/useWallet'
import { readCatalogHead, readCategoryPage, readInventoryPage } from '../totems/catalogClient'
import { DEFAULT_WALLPAPER_ID } from '../totems/totem'
import type { Totems } from '../totems/useTotems'

const INVENTORY = 'my-inventory'

interface Listing {
  ids: string[]
  nextOffset?: number
  state?: 'loading' | 'loaded' | 'failed'
}

/** The catalogue as the room editor browses it: by category, a page at a time. */
export function useCategories(totems: Totems, wallet: Wallet) {
  const chosen = ref(INVENTORY)
  /** A listing is dropped by replacing it, so a late page lands in one that nobody shows. */
  const listings = reactive(new Map<string, Listing>())
  const headState = ref<'loading' | 'failed'>()
  const generation = createCounter()

  const listing = computed(() => listings.get(chosen.value))
  // An id that the store cannot resolve is left out, because the empty array is flattened away.
  const listed = computed(() => listing.value?.ids.flatMap((id) => totems.find(id) ?? []) ?? [])
  const all = computed(() => [
    { id: INVENTORY, name: t('zuzo.totems.myInventory') },
    ...[...(totems.head?.categoryNames ?? [])].map(([id, name]) => ({ id, name })),
  ])

  /** Reads the head, and the placed totems again, whose names may come in a new language. */
  async function loadTotemCatalog(placedIds: string[]) {
    // Of two overlapping reads only the later may write; the earlier finds its check failing after
    // each await, even when it fails.
    const isCurrent = generation.next()
    headState.value = 'loading'
    try {
      const head = await readCatalogHead()
      if (!isCurrent()) return
      totems.head = head
      listings.clear()
      // A category that the new head no longer names would leave the choice pointing at nothing,
      // so it falls back to the inventory.
      if (!head.categoryNames.has(chosen.value)) chosen.value = INVENTORY
      await totems.fetchTotemsById([...placedIds, DEFAULT_WALLPAPER_ID], isCurrent)
      if (isCurrent()) headState.value = undefined
    } catch {
      if (isCurrent()) headState.value = 'failed'
    }
  }

  async function loadTotemCategoryPage(category: string, more = false) {
    // A fresh listing starts at offset 0, whereas an undefined offset on an existing one means
    // that its last page is in.
    const target = listings.get(category) ?? reactive<Listing>({ ids: [], nextOffset: 0 })
    const offset = target.nextOffset
    // Offset 0 passes without `more`, so a first page that failed is tried again when the category
    // is chosen anew. Once the offset stands at, say, 24, only a call with `more` reads on.
    if (target.state === 'loading' || offset === undefined || (offset > 0 && !more)) return
    listings.set(category, target)
    target.state = 'loading'
    try {
      const page = await (category === INVENTORY
        ? readInventoryPage(wallet.inventory, offset, totems.sectionCount)
        : readCategoryPage(category, offset, totems.sectionCount))
      // The listing may have been deleted or replaced during the read, and its page must then
      // reach neither the store nor the new listing.
      if (listings.get(category) !== target) return
      totems.remember(page.totems)
      const added = page.totems.map(({ id }) => id).filter((id) => !target.ids.includes(id))
      // A further page without a single new id would keep `hasMore` true with nothing to show for
      // it, so the offset is cleared and the category ends. The inventory is exempt and follows
      // the offset of its page.
      const goesNowhere = more && added.length === 0 && category !== INVENTORY
      target.ids.push(...added)
      target.nextOffset = goesNowhere ? undefined : page.nextOffset
      target.state = 'loaded'
    } catch {
      target.state = 'failed'
    }
  }

  async function choose(category: string) {
    chosen.value = category
    await loadTotemCategoryPage(category)
  }

  // The sync flush drops the listing in the same step as the change, so a page read from the
  // former inventory fails the identity check when it arrives.
  watch(
    () => wallet.inventory,
    () => listings.delete(INVENTORY),
    { flush: 'sync' },
  )
  onScopeDispose(generation.next)

  const isIn = (state: 'loading' | 'failed') =>
    computed(() => headState.value === state || listing.value?.state === state)

  return reactive({
    all,
    chosen,
    listed,
    offersNoWallpaper: computed(
      () => chosen.value !== INVENTORY && listed.value.some(({ kind }) => kind === 'wallpaper'),
    ),
    hasMore: computed(() => !!listing.value?.nextOffset),
    needsHead: computed(() => !totems.head || headState.value === 'failed'),
    loading: isIn('loading'),
    failed: isIn('failed'),
    choose,
    loadTotemCatalog,
    loadTotemCategoryPage,
  })
}

export type Categories = ReturnType<typeof useCategories>
