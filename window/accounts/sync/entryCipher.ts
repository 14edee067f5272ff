import type { EntryUpload, RemoteEntry } from '../clients/wire'
import type { DriveCipher } from '../keys/driveCipher'

interface PrivateTexts {
  text?: string | null
  previewText?: string | null
  address?: string | null
  weather?: { place?: string | null } | null
}

/** The one list of the fields that an encrypted drive keeps from its server. */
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

export async function encryptEntry(entry: EntryUpload, cipher: DriveCipher | null) {
  if (!cipher) return entry
  return { ...(await convertTexts(entry, (text) => cipher.encryptText(text))), encrypted: true }
}

/** Rejects rather than hand out cipher text, which an edit would store as the entry's text. */
export async function decryptEntry(entry: RemoteEntry, cipher: DriveCipher | null) {
  if (cipher && entry.encrypted !== false) {
    return convertTexts(entry, (text) => cipher.decryptText(text))
  }
  if (entry.encrypted) throw new Error('The entry is encrypted')
  return entry
}
