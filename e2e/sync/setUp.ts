import type { JournalSource } from '@shared/journal/records'
import type { DriveKeys } from '@window/accounts/keys/driveCipher'
import { onTestFinished } from 'vitest'
import { startStandIns } from '../standins/standIns'
import { Device } from './device'
import { addJournal } from './journal'

/** A new journal that is linked on two devices. */
export async function twoDevices(kind: JournalSource, keys?: DriveKeys, passphrase?: string) {
  const standIns = await startStandIns()
  // Registered before the devices link, so the server closes even when linking fails.
  onTestFinished(() => standIns.server.close())
  const journal = addJournal(standIns, kind, keys)
  const here = await Device.link(journal, passphrase)
  const there = await Device.link(journal, passphrase)
  return { ...standIns, ...journal, journal, here, there }
}
