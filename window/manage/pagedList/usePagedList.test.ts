/*
 * Takes a list through two pages and checks after each call how many items are drawn and which
 * state results.
 */
import { expect, test, vi } from 'vitest'
import { usePagedList } from './usePagedList'

test('a page of any length is drawn in parts before the next one is read', async () => {
  const numbers = Array.from({ length: 450 }, (_, index) => index)
  const readPage = vi
    .fn()
    .mockResolvedValueOnce({ items: numbers, lastId: '449' })
    .mockResolvedValueOnce({ items: [450], lastId: '' })
  const { drawn, state, reload, loadMore } = usePagedList<number>(readPage)
  for (const [read, ...seen] of [
    [reload, 200, 'partial'],
    [loadMore, 400, 'partial'],
    [loadMore, 450, 'partial'],
    [loadMore, 451, 'complete'],
  ] as const) {
    await read()
    expect([drawn.value.length, state.value]).toEqual(seen)
  }
  // Four calls cause only two reads, since the second and third merely draw more of the 450 items;
  // the first page's `lastId` is the cursor for the second.
  expect(readPage.mock.calls).toEqual([[''], ['449']])
})
