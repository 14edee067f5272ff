import { db } from '@window/services/database'
import { entryIdOf, type Entry, type EntryId } from './entries'

/**
 * What an entry has become that was moved into another journal. An editor that had it open meanwhile, perhaps
 * before a crash, must not bring the old one back.
 */
export async function findMoved(id: EntryId, date: Date) {
  const isMoved = ({ movedFrom }: Entry) => movedFrom === id
  const drives = db.entriesV2.where({ dateOfJournal: date.toISOString() })
  const googleDrive = db.entriesV1.where({ dateOfJournal: date.getTime() })
  const row = (await drives.filter(isMoved).first()) ?? (await googleDrive.filter(isMoved).first())
  return row && { linkedAccountId: row.linkedAccountId, id: entryIdOf(row) }
}
