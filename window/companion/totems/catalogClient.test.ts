/*
 * Checks paging against a fake catalogue that answers a batch with each requested id except
 * 'retired', and other calls with what `getCatalogue` holds.
 */
import { expect, test, vi } from 'vitest'
import { readCategoryPage, readInventoryPage } from './catalogClient'
import { sampleTotem } from './testing/sampleTotem'

/**
 * Hoisted because `vi.mock` runs before the imports, and a factory below uses this mock.
 */
const getCatalogue = vi.hoisted(() => vi.fn())

vi.mock('../core/locale', () => ({ companionLocale: () => 'en' }))
vi.mock('../core/functionsClient', () => ({
  callCatalogue: async (_: string, __: unknown, { body }: { body?: { ids: string[] } }) =>
    body
      ? { totems: body.ids.filter((id) => id !== 'retired').map((id) => sampleTotem({ id })) }
      : getCatalogue(),
}))

// The next page must start after 12 and no later than 500. A missing offset is refused as well,
// since only null marks the end.
test.each([undefined, 12, 501])('refuses a page at 12 whose next is at %j', async (nextOffset) => {
  getCatalogue.mockResolvedValue({ category: 'seats', totems: [], nextOffset })
  await expect(readCategoryPage('seats', 12, 5)).rejects.toThrow('invalid_totem_page')
})

test('the inventory is paged past the totems that the catalogue no longer has', async () => {
  // 'retired' sits at index 0, so the first page takes seat0 to seat11 from indices 1 to 12, and
  // the next starts at 13.
  const inventory = ['retired', ...Array.from({ length: 14 }, (_, index) => `seat${index}`)]
  expect(await readInventoryPage(inventory, 0, 5)).toMatchObject({ nextOffset: 13 })
  expect(await readInventoryPage(inventory, 13, 5)).toEqual({
    totems: [sampleTotem({ id: 'seat12' }), sampleTotem({ id: 'seat13' })],
  })
})
