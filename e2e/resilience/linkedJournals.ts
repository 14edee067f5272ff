import { fileDecipher, importEncryptedPrivateKey } from '@host/media/endToEnd'
import { expect, type Page } from '@playwright/test'
import { newEntryV1Id } from '@shared/journal/ids'
import { DriveCipher, type DriveKeys } from '@window/accounts/keys/driveCipher'
import { syncAll } from '../accounts/accountScreens'
import { signIn, unlock } from '../accounts/signedIn'
import { storedRows } from '../editor/storedRows'
import type { StandIns } from '../standins'
import type { Drive } from '../standins/journals/drive'
import { addJournal, type Journal } from '../sync/journal'
import { opensslKeys, opensslReader, PASSPHRASE } from '../sync/opensslKeys'
import { byText, photoName, withoutTags, type Written } from './journalContents'

/**
 * The order matters: tests pick kinds by their index, and the rounds of kills count through them.
 */
export const JOURNAL_KINDS = [
  { name: 'a sync drive', source: 'sync', encrypted: false },
  { name: 'a self-hosted drive', source: 'self', encrypted: false },
  { name: 'Google Drive', source: 'drive', encrypted: false },
  { name: 'an encrypted drive', source: 'sync', encrypted: true },
] as const

export type JournalKind = (typeof JOURNAL_KINDS)[number]

/** The journal ends up selected and unlocked, if the local one is still empty. */
export async function signInWith(page: Page, standIns: StandIns, kind: JournalKind) {
  const journal = addJournal(standIns, kind.source, kind.encrypted ? opensslKeys() : undefined)
  await signIn(page, journal.user)
  if (kind.encrypted) await unlock(page, PASSPHRASE)
  return journal
}

/** Adds entries as another device would, to be pulled over several pages. */
export async function writeElsewhere({ drive, folder }: Journal, entries: Written[]) {
  for (const { text } of entries) {
    const id = newEntryV1Id(new Date())
    const file = JSON.stringify({ id, text, date_journal: Date.now() })
    folder?.create(`${id}.json`, 'application/json', Buffer.from(file))
    const cipher = drive?.encryption && (await DriveCipher.open(drive.encryption, PASSPHRASE))
    const sealed = cipher && (await cipher.encryptText(text))
    // An encrypted drive gets the sealed text as its preview too, so that neither field gives it
    // away. Without encryption, `sealed` is empty and the text goes in as it is.
    drive?.add(sealed ? { text: sealed, previewText: sealed, encrypted: true } : { text })
  }
  // With two to a page, six entries take at least three pages, so a pull can be cut off between
  // them.
  for (const server of [drive, folder]) if (server) server.pageSize = 2
}

/** The service lists the journal no longer, and takes nothing more for it. */
export function withdraw({ standIns, drive }: Journal): void {
  // Takes back the access of all services at once, whatever the kind, so any other journal linked
  // in the same test would go too.
  standIns.functions.links = []
  standIns.selfHosted.apiTokens.clear()
  standIns.google.revokeTokens()
  if (drive) drive.members = []
}

function decrypted(drive: Drive, keys: DriveKeys) {
  const privateKey = importEncryptedPrivateKey(keys.encryptedPrivateKey, PASSPHRASE)
  const read = opensslReader(keys)
  return drive.entries.all().map(({ id, text }) => ({
    text: read(text ?? ''),
    files: drive.filesOf(id).map(({ bytes, encryptedSharedKey = '', iv = '' }) => {
      // Each file has a shared key of its own, which the one private key opens. Decoding the bytes
      // as text garbles the picture but keeps the plain letters at its end, where `photoName`
      // finds the name.
      const decipher = fileDecipher({ encryptedSharedKey, iv }, privateKey)
      return String(Buffer.concat([decipher.update(bytes), decipher.final()]))
    }),
  }))
}

export function onServer({ drive, stored }: Journal): Written[] {
  const entries = drive?.encryption ? decrypted(drive, drive.encryption) : stored()
  // Tags are dropped and both lists sorted, so that neither markup nor the order of the service
  // decides the comparison.
  return byText(
    entries.map(({ text, files }) => ({
      text: withoutTags(text),
      photos: files.map(photoName).sort(),
    })),
  )
}

/** The texts of this computer's copy of the journal, and the number of its files. */
export async function storedHere(page: Page, { cloud, folder }: Journal) {
  // A folder's rows lie in the V1 tables, which the local journal uses as well, so they must be
  // told apart by their account.
  const generation = folder ? 'V1' : 'V2'
  const isOwn = (row: { linkedAccountId: string }) => row.linkedAccountId === cloud.linkedAccountId
  const entries = (await storedRows(page, `entries${generation}`)).filter(isOwn)
  const files = (await storedRows(page, `mediaFiles${generation}`)).filter(isOwn)
  return { texts: entries.map(({ text }) => text).sort(), files: files.length }
}

/** Once the sync has caught up, both sides hold each entry once, and the server has its photos. */
export async function expectSynced(page: Page, journal: Journal, entries: Written[]) {
  await syncAll(page)
  await expect.poll(() => onServer(journal)).toEqual(byText(entries))
  const texts = entries.map(({ text }) => text).sort()
  // Three entries with three photos each and six without make nine texts and nine files. A file
  // stored twice would raise the count.
  const files = entries.flatMap(({ photos }) => photos).length
  await expect.poll(() => storedHere(page, journal)).toEqual({ texts, files })
}
