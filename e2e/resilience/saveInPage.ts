// Runs in the window, and saves through its own database. What another connection saves goes with a
// lost database until the copy has it.
import type { JournalDatabase } from '@shared/journal/database'
import { newEntryV1Id } from '@shared/journal/ids'
import { addEntryV1 } from '@shared/journal/v1/entries'

const isJournal = (value: unknown): value is JournalDatabase =>
  value instanceof Object && 'entriesV1' in value

const script = document.querySelector<HTMLScriptElement>('script[type=module]')
const shared: Promise<object> = import(script?.src ?? '')

export async function save(text: string): Promise<void> {
  const db = Object.values(await shared).find(isJournal)
  if (!db) throw new Error('The window does not share its database with the parts that it loads')
  const entryDate = new Date()
  const input = { type: 'html', timezone: 'UTC', tags: [], text, entryDate } as const
  await addEntryV1(db, '', newEntryV1Id(entryDate), input)
}
