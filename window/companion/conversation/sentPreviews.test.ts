/*
 * Checks that previews are written to the storage only on `storeSentPreviews`, and that the oldest
 * give way when it is full.
 */
import { expect, test } from 'vitest'
import { createSentPreviews, storeSentPreviews } from './sentPreviews'

// An entry takes about 60 characters: three make 184 with their punctuation, and a fourth would
// pass 200.
test.each([
  [Infinity, 12],
  [200, 3],
  [0, 0],
])('a storage of %d characters keeps the last %i messages', (capacity, kept) => {
  let stored = '{}'
  const storage = {
    setItem(_key: string, text: string) {
      if (text.length > capacity) throw new Error('Full')
      stored = text
    },
  } as Storage
  const previews = createSentPreviews(storage)
  const ids = Array.from({ length: 13 }, (_, index) => `user_${index}`)
  for (const id of ids) previews.add(id, [{ name: 'a.jpg', src: 'data:image/jpeg;base64,' }], [])
  expect(stored, 'to write holds the window up').toBe('{}')

  storeSentPreviews(storage)
  expect(Object.keys(JSON.parse(stored))).toEqual(ids.slice(13 - kept))
})
