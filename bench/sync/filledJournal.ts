import type { StandIns } from '../../e2e/standins/standIns'
import { addJournal, type Journal } from '../../e2e/sync/journal'

const DAY = 86_400_000

/** A sync drive with one tagged entry of 300 words for each of `count` days. */
export function filledJournal(standIns: StandIns, count: number): Journal {
  const journal = addJournal(standIns, 'sync')
  for (let day = 0; day < count; day++) {
    const words = Array.from({ length: 300 }, (_, index) => `word${(day * 31 + index) % 997}`)
    journal.drive?.add({
      text: `<p>${day} ${words.join(' ')}</p>`,
      dateOfJournal: new Date(day * DAY).toISOString(),
      tags: [`mood ${day % 5}`, `place ${day % 50}`],
    })
  }
  return journal
}
