import { expect, test } from 'vitest'
import { createSentPreviews } from './sentPreviews'

test.each([
  [Infinity, 12],
  [200, 3],
  [0, 0],
])('a storage of %d characters keeps the last %i messages', (capacity, kept) => {
  let stored: string | null = null
  let attempts = 0
  const storage = {
    getItem: () => stored,
    setItem(_key: string, text: string) {
      attempts++
      if (text.length > capacity) throw new Error('Full')
      stored = text
    },
  }
  const previews = createSentPreviews(storage as unknown as Storage)
  const ids = Array.from({ length: 13 }, (_, index) => `user_${index}`)
  const thumbnails = [{ name: 'a.jpg', src: 'data:image/jpeg;base64,' }]
  // Once before the message is sent, and once when it has been taken.
  for (const id of ids.flatMap((id) => [id, id])) previews.add(id, thumbnails, [])
  expect(attempts, 'each holds the window up').toBeLessThanOrEqual(2 * ids.length)

  previews.loadSentPreviews('drive', 'chat')
  expect([...previews.sentPreviews.keys()]).toEqual(ids.slice(13 - kept))
})
