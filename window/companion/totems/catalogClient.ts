/*
 * Reads the catalogue's head, totems by their ids, and pages of a category or of an inventory.
 * Replies go through the validators in `./totem`, so callers receive only records that fit the
 * given number of sections. A category page relies on the offset in the reply, while an inventory
 * page is put together here from batches of ids.
 */
import { z } from '@shared/zodWithoutEval'
import { anyRecord } from '@window/services/remote/replySchemas'
import { ID_PATTERN, wholeNumber } from '../core/checks'
import { callCatalogue } from '../core/functionsClient'
import { companionLocale } from '../core/locale'
import { MAX_PER_ANSWER, validateCatalogHead, validateTotemList, type Totem } from './totem'

const CATALOG_VERSION = 65
const PATH = '/zuzo/_totems'
const PAGE_SIZE = 12
const MAX_OFFSET = 500
const INVENTORY_CHUNK = 1000

/**
 * The entries stay unknown so that `validateTotemList` can drop a broken one; a stricter schema
 * here would refuse the whole reply.
 */
const totemList = z.object({ totems: z.array(z.unknown()) })

export interface TotemPage {
  totems: Totem[]
  nextOffset?: number
}

const totemCatalogQuery = () => ({
  v: CATALOG_VERSION,
  schemaVersion: 1,
  totemKinds: 'wallpaper,furniture',
  locale: companionLocale(),
})

export async function readCatalogHead() {
  const query = totemCatalogQuery()
  return validateCatalogHead(await callCatalogue(PATH, anyRecord, { query }))
}

export async function readTotems(wanted: string[], sectionCount: number): Promise<Totem[]> {
  // Repeated and malformed ids, and those after the first 2000, are left out without an error, so
  // the answer can be shorter than the request.
  const ids = [...new Set(wanted)].filter((id) => ID_PATTERN.test(id)).slice(0, MAX_PER_ANSWER)
  if (ids.length === 0) return []
  const body = { ...totemCatalogQuery(), ids }
  const { totems } = await callCatalogue(`${PATH}/_batch`, totemList, { body })
  return validateTotemList(totems, sectionCount)
}

export async function readCategoryPage(
  category: string,
  offset: number,
  sectionCount: number,
): Promise<TotemPage> {
  const query = { ...totemCatalogQuery(), limit: PAGE_SIZE, offset }
  const path = `${PATH}/${encodeURIComponent(category)}`
  const reply = await callCatalogue(path, anyRecord, { query })
  if (reply.category !== category) throw new Error('invalid_totem_category')
  const nextOffset = wholeNumber(reply.nextOffset, offset + 1)
  // Null marks the last page. Any other offset must lie beyond the present one, or a caller that
  // follows it could read the same page for ever.
  if (reply.nextOffset !== null && (!nextOffset || nextOffset > MAX_OFFSET)) {
    throw new Error('invalid_totem_page')
  }
  return { totems: validateTotemList(reply.totems, sectionCount), nextOffset }
}

/** Offsets count the inventory's ids, among them those that the catalogue no longer has. */
export async function readInventoryPage(
  inventory: string[],
  offset: number,
  sectionCount: number,
): Promise<TotemPage> {
  const totems: Totem[] = []
  // A chunk of 1000 ids stays below the 2000 at which `readTotems` cuts its list.
  for (let start = offset; start < inventory.length; start += INVENTORY_CHUNK) {
    const ids = inventory.slice(start, start + INVENTORY_CHUNK)
    // Looked up by id, so the page keeps the inventory's order whatever the order of the reply.
    const found = new Map((await readTotems(ids, sectionCount)).map((totem) => [totem.id, totem]))
    for (const [index, id] of ids.entries()) {
      const totem = found.get(id)
      if (!totem) continue
      // The page ends on finding a thirteenth totem, so `nextOffset` points at one that exists,
      // and trailing ids without a totem never promise an empty page.
      if (totems.length === PAGE_SIZE) return { totems, nextOffset: start + index }
      totems.push(totem)
    }
  }
  return { totems }
}
