import type { PersistRequest } from '@shared/channels/media'
import type { StoredMedia } from '@shared/fileAddresses'
import type { StoreVerb } from '@window/accounts/sync/environment'

/** The host's media store, in memory. A picked file's bytes are its own name. */
export class MemoryMedia {
  /** By tree, prefixes and name, joined with slashes. */
  readonly files = new Map<string, Buffer>()
  /** Other bytes for a picked file, by its name. */
  readonly picked = new Map<string, Buffer>()

  readonly store = async (verb: StoreVerb, json: string): Promise<unknown> => {
    const {
      prefixes = [],
      name,
      newPath = '',
      url = '',
      headers,
    } = JSON.parse(json) as PersistRequest
    const at = (tree: string) => [tree, ...prefixes, name].join('/')
    switch (verb) {
      case 'moveFromEditorToIncomingPersistedFile':
      case 'moveFromImporterToIncomingPersistedFile':
        return this.put(at('incoming'), this.picked.get(newPath) ?? Buffer.from(newPath))
      case 'movePersistedIncomingFileAfterUploaded':
        return (
          this.put(at('files'), this.files.get(at('incoming'))) && this.files.delete(at('incoming'))
        )
      case 'persistResource':
        return this.put(at('files'), await download(url, headers).catch(() => undefined))
      case 'deletePersistResource':
        return this.files.delete(at('files'))
      case 'deletePersistedIncomingFile':
        return this.files.delete(at('incoming'))
      case 'findPersistThumbnailResource':
      case 'deletePersistedThumbnailFile':
        return null
    }
  }

  bytesOf({ table, linkedAccountId, name, incoming }: StoredMedia): Buffer | undefined {
    return this.files.get([incoming ? 'incoming' : 'files', table, linkedAccountId, name].join('/'))
  }

  private put(path: string, bytes: Buffer | undefined): boolean {
    if (bytes) this.files.set(path, bytes)
    return Boolean(bytes)
  }
}

async function download(url: string, headers?: Record<string, string>) {
  const response = await fetch(url, { headers })
  return response.ok ? Buffer.from(await response.arrayBuffer()) : undefined
}
