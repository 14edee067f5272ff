import { parseMediaFileV1Name } from '@shared/journal/ids'
import type { JournalSource, LinkedAccount } from '@shared/journal/records'
import type { DriveKeys } from '@window/accounts/keys/driveCipher'
import type { CloudAccount } from '@window/services/sessionState'
import type { Matcher } from '../standins/frame/faults'
import type { Drive } from '../standins/journals/drive'
import type { AppDataFolder } from '../standins/journals/googleDrive'
import type { StandIns } from '../standins/standIns'
import type { User } from '../standins/users'

export const KINDS: JournalSource[] = ['sync', 'self', 'drive']

/** Takes the place of cloud storage for a `Device`, which has no SDK. */
export const UPLOAD_PATH = '/plain-upload'

export interface ServerEntry {
  /** By which every device knows the entry. */
  id: string
  text: string
  tags: string[]
  /** The bytes of its media as text, which in tests are their names; of encrypted ones, the alias. */
  files: string[]
  favourite: boolean
  version: number
}

/** A media file by the id of its entry and, as in `ServerEntry`, by its bytes. */
export interface ServerPhoto {
  id: string
  photo: string
}

/** A linked journal of any kind, seen from the server's side. */
export interface Journal {
  standIns: StandIns
  user: User
  cloud: CloudAccount
  drive?: Drive
  folder?: AppDataFolder
  /** Media that the entry of their name does not list. */
  unlisted?(): ServerPhoto[]
  stored(): ServerEntry[]
  /** The requests that write an entry, write a media file, and read the entries' changes. */
  calls: Record<'writeEntry' | 'writeFile' | 'changes', Matcher>
}

export function linkedAccountOf({ encryption, ...cloud }: CloudAccount): LinkedAccount {
  return {
    emailLower: '',
    src: '',
    publicKey: '',
    encryptedPrivateKey: '',
    ...cloud,
    ...encryption,
  }
}

function secondGeneration(drive: Drive) {
  const stored = () =>
    drive.entries.all().map((entry) => ({
      id: entry.alias,
      text: entry.text ?? '',
      favourite: Boolean(entry.favourite),
      version: entry.version,
      tags: drive.tagsOf(entry).map((tag) => tag.name),
      files: drive.filesOf(entry.id).map((file) => (file.iv ? file.alias : file.bytes.toString())),
    }))
  const writeEntry = /entries\/(create|update)$/
  return { drive, stored, calls: { writeEntry, writeFile: /upload$/, changes: 'entries/changes' } }
}

function firstGeneration(
  folder: AppDataFolder,
): Pick<Journal, 'folder' | 'stored' | 'unlisted' | 'calls'> {
  function stored(): ServerEntry[] {
    // Of two files of one name, the newer counts.
    const files = [...new Map(folder.files().map((file) => [file.name, file])).values()]
    return files
      .filter(({ name }) => name.endsWith('.json'))
      .map(({ bytes, version }) => {
        const { id, text, tags, favourite } = JSON.parse(String(bytes))
        const media = files.filter(({ name }) => name.startsWith(`${id}-`))
        return {
          id,
          text,
          tags,
          favourite,
          version,
          files: media.map(({ bytes: name }) => `${name}`),
        }
      })
  }
  const writes = (isEntry: boolean): Matcher => {
    return ({ path, body }) =>
      path.includes('/upload/') && body.includes('date_journal') === isEntry
  }
  function unlisted(): ServerPhoto[] {
    const [entries, media] = [true, false].map((isEntry) =>
      folder.files().filter(({ name }) => name.endsWith('.json') === isEntry),
    )
    const listed = entries!.flatMap(({ bytes }) => JSON.parse(String(bytes)).photos)
    return media!
      .filter(({ name }) => !listed.includes(name))
      .map(({ name, bytes }) => ({ id: parseMediaFileV1Name(name).jId, photo: String(bytes) }))
  }
  const calls = { writeEntry: writes(true), writeFile: writes(false), changes: '/changes' }
  return { folder, stored, unlisted, calls }
}

export function addJournal(standIns: StandIns, kind: JournalSource, keys?: DriveKeys): Journal {
  const { server, users, sync, selfHosted, functions } = standIns
  const user = users.add()
  server.route('POST', UPLOAD_PATH, (request) => {
    const { path = '', metadata = '{}' } = Object.fromEntries(request.url.searchParams)
    sync.takeUpload(users.authorise(request), path, request.body, JSON.parse(metadata))
  })

  function serverSide() {
    if (kind === 'drive') return firstGeneration(functions.linkGoogleDrive(user).folder)
    if (kind === 'sync') return secondGeneration(sync.addDrive(user, 'My Journal', keys))
    const { drive, access } = selfHosted.addDrive()
    functions.linkSelfHosted(user, access)
    return secondGeneration(drive)
  }
  return { ...serverSide(), standIns, user, cloud: functions.cloudsOf(user)[0] as CloudAccount }
}
