import type { DriveClient } from '../../clients/driveClient'
import type { DriveCipher } from '../../keys/driveCipher'
import type { JournalRun } from '../journalRun'

export interface Connection {
  run: JournalRun
  client: DriveClient
  /** Null for a drive that is not encrypted. */
  cipher: DriveCipher | null
  /** Bytes of media that the drive still takes. */
  freeSpace: number
}
