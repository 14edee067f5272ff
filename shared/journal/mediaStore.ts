import { logError } from '../runtime'
import type { EntryInput } from './records'

/** The file operations of the entry functions. None of them rejects: a failure answers false. */
export interface MediaStore {
  /** Moves a picked, recorded or imported working copy into the incoming tree. */
  moveIn(prefixes: string[], name: string, path: string): Promise<boolean>
  deleteStored(prefixes: string[], name: string): Promise<boolean>
  deleteIncoming(prefixes: string[], name: string): Promise<boolean>
  findVariant(prefixes: string[], nameStart: string): Promise<string | undefined>
  deleteVariant(prefixes: string[], name: string): Promise<boolean>
}

const MOVERS = {
  editor: 'moveFromEditorToIncomingPersistedFile',
  importer: 'moveFromImporterToIncomingPersistedFile',
} as const

export type MediaStoreVerb =
  | (typeof MOVERS)[keyof typeof MOVERS]
  | 'deletePersistResource'
  | 'deletePersistedIncomingFile'
  | 'findPersistThumbnailResource'
  | 'deletePersistedThumbnailFile'

export interface MediaStoreOptions {
  /** Whose work folder new files come from; the editor's by default. */
  source?: keyof typeof MOVERS
  /** A file that cannot be moved gets no row, so whoever saves must tell the user. */
  onMoveFailed?: (path: string) => void
}

/** The host's media store, reached by `request`: the bridge in the window, a message in a worker. */
export function createMediaStore(
  request: (verb: MediaStoreVerb, json: string) => Promise<unknown>,
  { source = 'editor', onMoveFailed }: MediaStoreOptions = {},
): MediaStore {
  async function ask(verb: MediaStoreVerb, fields: object): Promise<unknown> {
    try {
      return await request(verb, JSON.stringify({ baseFolder: 'userData', ...fields }))
    } catch (error) {
      logError(`Media store: ${verb} failed`, error)
      return false
    }
  }
  const deleter = (verb: MediaStoreVerb) => async (prefixes: string[], name: string) =>
    (await ask(verb, { prefixes, name })) === true

  return {
    async moveIn(prefixes, name, newPath) {
      const moved = (await ask(MOVERS[source], { prefixes, name, newPath })) === true
      if (!moved) onMoveFailed?.(newPath)
      return moved
    },
    deleteStored: deleter('deletePersistResource'),
    deleteIncoming: deleter('deletePersistedIncomingFile'),
    deleteVariant: deleter('deletePersistedThumbnailFile'),
    async findVariant(prefixes, nameStart) {
      const name = await ask('findPersistThumbnailResource', { prefixes, nameStart })
      return typeof name === 'string' ? name : undefined
    },
  }
}

/** What a save does to an entry's media. */
export interface MediaChanges<Row> {
  removed?: readonly Row[]
  /** Addresses of working copies, in the order they take in the entry. */
  added?: readonly string[]
}

export interface SaveOptions<Row> extends MediaChanges<Row> {
  /** What all devices are to call the entry if it has no row: in the first generation, that is its `jId`. */
  alias?: string | null
  /**
   * What the entry held before. The sync needs it where there is no row any more, or none with a text: the
   * server may still have the entry.
   */
  base?: EntryInput
  /** Runs first in the save's transaction, where it may read, and stops the save by rejecting. */
  precondition?: () => Promise<void>
}

export interface DeleteOptions {
  /** Leave a trash row, so that the next sync deletes the server's copy too. */
  trash?: boolean
  /** Delete the entry's media files as well. */
  media?: boolean
}
