/*
 * Checks how the catalogue copes with mascots that cannot be fetched or are invalid, with odd or
 * repeated ids, and with a list that is too long.
 */
import { expect, test, vi } from 'vitest'
import { fetchMascotCatalogue } from './mascotCatalogue'
import { rawMascot, rawMessages as reactionMessages } from './testing/testMascot'

const getCatalogue = vi.hoisted(() => vi.fn())
vi.mock('../core/functionsClient', () => ({ callCatalogue: getCatalogue }))
vi.mock('../core/locale', () => ({ companionLocale: () => 'en' }))

function serve(mascotIds: unknown[]) {
  getCatalogue.mockImplementation(async (path: string) => {
    // The id is the fourth part of the path. Each reply carries both the list and a mascot, so one
    // mock answers both kinds of request.
    const id = path.split('/')[3]
    if (id === 'down') throw new Error('No answer')
    const mascot = { ...rawMascot, id, floor: id === 'invalid' ? 2 : 0 }
    return { mascotIds, defaultMascotId: 'down', mascot, reactionMessages }
  })
}

test('mascots that fail are left out, and the first of the others is the default', async () => {
  // Only "fox" and "owl" get through, and the repeated "fox" counts once. The named default,
  // "down", fails to load, so "fox" takes its place.
  serve(['down', 'invalid', 7, 'a/b', 'fox', 'fox', 'owl'])
  expect(await fetchMascotCatalogue()).toMatchObject({
    mascots: [{ id: 'fox' }, { id: 'owl' }],
    defaultId: 'fox',
  })
  serve(['down', 'invalid'])
  // With no mascot left the whole fetch rejects rather than giving an empty catalogue.
  await expect(fetchMascotCatalogue()).rejects.toThrow('invalid_mascot_catalog')
})

test('no more than a hundred are fetched', async () => {
  serve(Array.from({ length: 150 }, (_, index) => `m${index}`))
  expect((await fetchMascotCatalogue()).mascots).toHaveLength(100)
})
