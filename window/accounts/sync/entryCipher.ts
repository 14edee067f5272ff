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

type Convert = (text: string) => Promise<string>

/** The one list of the texts that an encrypted drive keeps from its server. */
async function convertTexts<Entry extends PrivateTexts>(
  entry: Entry,
  convert: Convert,
  convertDetail = convert,
): Promise<Entry> {
  const { weather } = entry
  const [text, previewText, address, place] = await Promise.all([
    entry.text && convert(entry.text),
    entry.previewText && convert(entry.previewText),
    entry.address && convertDetail(entry.address),
    weather?.place && convertDetail(weather.place),
  ])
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

/**
 * Rejects rather than hand out cipher text, which an edit would store as the entry's text. A detail
 * that cannot be read is left out, as on a plain drive: it must not keep the words from the reader.
 */
export async function decryptEntry(
  entry: RemoteEntry,
  cipher: DriveCipher | null,
): Promise<RemoteEntry> {
  if (cipher && entry.encrypted !== false) {
    const decrypt: Convert = (text) => cipher.decryptText(text)
    const decryptDetail: Convert = (text) => decrypt(text).catch(() => '')
    // Beside a text, the preview is made from that.
    const needed = entry.text ? { ...entry, previewText: null } : entry
    const plain = await convertTexts(needed, decrypt, decryptDetail)
    // The product's other clients send their coordinates in the clear.
    if (entry.location || !entry.encryptedLocation) return plain
    return { ...plain, location: parseLocation(await decryptDetail(entry.encryptedLocation)) }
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
