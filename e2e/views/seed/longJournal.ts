/*
 * Builds a journal of a given length from filler words, with dates, moods and tags that follow
 * from the index. The text comes from a sequence seeded with the count, so the same arguments give
 * the same journal.
 */
import type { SeedEntry } from '.'
import { seededRandom } from './landscapes'

const VOCABULARY = `the a and of to in we it was morning evening walk river letter friend coffee
  garden train window quiet long small remembered thought talked about before after again rain
  light home work dinner music book street market winter summer slowly almost never always`.split(
  /\s+/,
)

const NEWEST = Date.UTC(2024, 5, 30, 20)
const HOURS_APART = 9
const WORDS_IN_PARAGRAPH = 50

/** Entries titled "Entry 1" (the newest) to "Entry <count>", two or three a day. */
export function longJournal(count: number, words: number): SeedEntry[] {
  const random = seededRandom(count)
  const word = () => VOCABULARY[Math.floor(random() * VOCABULARY.length)]
  const run = (length: number) => Array.from({ length }, word).join(' ')
  const paragraph = () => `<p>${run(20)} <strong>${run(2)}</strong> ${run(28)}.</p>`
  return Array.from({ length: count }, (_, index) => {
    // A paragraph has 20 + 2 + 28 = 50 words, and a part counts as a whole: 60 words give two.
    const body = Array.from({ length: Math.ceil(words / WORDS_IN_PARAGRAPH) }, paragraph)
    // Nine hours apart gives 20:00, 11:00 and 02:00 on June 30, then 17:00 and 08:00 on June 29.
    return {
      date: NEWEST - index * HOURS_APART * 3_600_000,
      text: `<h2>Entry ${index + 1}</h2>${body.join('')}`,
      sentiment: index % 3 === 0 ? 1.25 : 0,
      tags: index % 4 === 0 ? ['daily'] : [],
    }
  })
}
