/*
 * A map from paths to bytes answers the verbs of the media store, so that a sync can run without a
 * disk. A picked file starts under `incoming` and moves to `files` once it is uploaded, while a
 * download goes straight to `files`. Verbs that store or delete answer whether they did so, and a
 * missing source or failed download gives false instead of an exception.
 */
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
    const request = JSON.parse(json) as PersistRequest
    const { prefixes = [], name, newPath = '' } = request
    const at = (tree: string) => [tree, ...prefixes, name].join('/')
    switch (verb) {
      case 'moveFromEditorToIncomingPersistedFile':
      case 'moveFromImporterToIncomingPersistedFile':
        return this.put(at('incoming'), this.picked.get(newPath) ?? Buffer.from(newPath))
      // The incoming copy is deleted only after `put` has stored its bytes; if there is none, the
      // answer is false and `files` stays as it was.
      case 'movePersistedIncomingFileAfterUploaded':
        return (
          this.put(at('files'), this.files.get(at('incoming'))) && this.files.delete(at('incoming'))
        )
      case 'copyPersistedFile': {
        const { prefixesFrom = [], prefixesTo = [], nameFrom, nameTo } = request
        // Here the prefixes name the tree themselves: `incomingFiles`, `t`, `1` and `a.jpg` become
        // `incoming/t/1/a.jpg`.
        const place = (parts: string[]) => parts.join('/').replace(/^incomingFiles/, 'incoming')
        const from = this.files.get(place([...prefixesFrom, nameFrom ?? '']))
        return this.put(place([...prefixesTo, nameTo ?? '']), from)
      }
      case 'persistResource':
        return this.put(at('files'), await download(request))
      case 'deletePersistResource':
        return this.files.delete(at('files'))
      case 'deletePersistedIncomingFile':
        return this.files.delete(at('incoming'))
      case 'findPersistThumbnailResource': {
        const folder = ['thumbnailFiles', ...prefixes, ''].join('/')
        const path = [...this.files.keys()].find((key) =>
          key.startsWith(folder + request.nameStart),
        )
        // The answer is the name without its folder, or null if no name begins with `nameStart`.
        return path?.slice(folder.length) ?? null
      }
      case 'deletePersistedThumbnailFile':
      // No file here is so large.
      case 'uploadPersistedIncomingFile':
        return null
    }
  }

  bytesOf({ table, linkedAccountId, name, incoming }: StoredMedia): Buffer | undefined {
    return this.files.get([incoming ? 'incoming' : 'files', table, linkedAccountId, name].join('/'))
  }

  private put(path: string, bytes: Buffer | undefined): boolean {
    // A buffer of no bytes is still truthy, so an empty file counts as stored.
    if (bytes) this.files.set(path, bytes)
    return Boolean(bytes)
  }
}

async function download({ url = '', headers, size, isPicture }: PersistRequest) {
  const response = await fetch(url, { headers }).catch(() => null)
  if (!response?.ok) return undefined
  const bytes = Buffer.from(await response.arrayBuffer())
  const type = response.headers.get('Content-Type') ?? ''
  // A size is checked only if the request gives one; bytes of another length are dropped whole.
  const isExpected = size === undefined || size === bytes.length
  return isExpected && (!isPicture || type.startsWith('image/')) ? bytes : undefined
}
