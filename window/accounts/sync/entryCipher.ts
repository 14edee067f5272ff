import { parseLocation } from '@shared/journal/v2/payload'
import type { DriveClient } from '../clients/driveClient'
import type { EntryUpload, RemoteEntry } from '../clients/wire'
import type { DriveCipher } from '../keys/driveCipher'

interface PrivateTexts {
  text?: string | null
  previewText?: string | null
  address?: string | null
  weather?: { place?: string | null } | null
}

/** The one list of the texts that an encrypted drive keeps from its server. */
async function convertTexts<Entry extends PrivateTexts>(
  entry: Entry,
  convert: (text: string) => Promise<string>,
): Promise<Entry> {
  const { weather } = entry
  const [text, previewText, address, place] = await Promise.all(
    [entry.text, entry.previewText, entry.address, weather?.place].map(
      async (value) => value && convert(value),
    ),
  )
  return { ...entry, text, previewText, address, weather: weather && { ...weather, place } }
}

export async function encryptEntry(
  entry: EntryUpload,
  cipher: DriveCipher | null,
): Promise<EntryUpload> {
  if (!cipher) return entry
  const texts = await convertTexts(entry, (text) => cipher.encryptText(text))
  const { location } = entry
  const encryptedLocation = location && (await cipher.encryptText(JSON.stringify(location)))
  return { ...texts, location: null, encryptedLocation, encrypted: true }
}

/** Rejects rather than hand out cipher text, which an edit would store as the entry's text. */
export async function decryptEntry(
  entry: RemoteEntry,
  cipher: DriveCipher | null,
): Promise<RemoteEntry> {
  if (cipher && entry.encrypted !== false) {
    const plain = await convertTexts(entry, (text) => cipher.decryptText(text))
    // The product's other clients send their coordinates in the clear.
    if (entry.location || !entry.encryptedLocation) return plain
    return { ...plain, location: parseLocation(await cipher.decryptText(entry.encryptedLocation)) }
  }
  if (entry.encrypted) throw new Error('The entry is encrypted')
  return entry
}

/** Rejects without the text. An empty one beside a preview is none: the next change would send it back. */
export async function fetchWholeEntry(
  client: DriveClient,
  cipher: DriveCipher | null,
  externalId: string,
): Promise<RemoteEntry> {
  const entry = await decryptEntry(await client.getEntry(externalId), cipher)
  const isWhole = entry.text || (entry.text === '' && !entry.previewText)
  if (!isWhole) throw new Error('The server sent the entry without its text')
  return entry
}
