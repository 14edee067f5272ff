/*
 * Connects the renderer's requests about media files to the `MediaStore`. Each request arrives as
 * JSON text, is checked against a schema, and is turned into a tree and segments for the store,
 * which does the encryption and drops outdated copies. Downloads run as a stream through checks of
 * their content and of the free disk space before the store writes them. Most channels answer true
 * or false through `handle`; the search and the upload have answers of their own and report
 * failure as null.
 */
import { mkdir, readdir, rm } from 'node:fs/promises'
import { arrayBuffer } from 'node:stream/consumers'
import { jsonText } from '@host/app/channels'
import type { HostContext } from '@host/app/context'
import { hasRoomFor } from '@host/disk/unwritable'
import { replyText } from '@host/platform/replyText'
import type { MediaRequests } from '@shared/channels/media'
import { z } from 'zod'
import { checkedBytes, download, fileBytes, throughCipher, type Bytes } from './byteStreams'
import { mediaDecipher, mediaEncryption } from './endToEnd'
import { editorSegments, ENCRYPTED_TREES, exists, lastSegment } from './folders'
import type { MediaStore } from './mediaStore'

const text = z.string().min(1)
const base = z.object({ baseFolder: z.literal('userData') })
const folder = base.extend({ prefixes: z.array(text) })
const file = folder.extend({ name: text })
const remoteFile = file.extend({
  url: text,
  headers: z.record(text, z.string()).nullish(),
  size: z.number().nullish(),
  isPicture: z.boolean().nullish(),
  maxSize: z.number().nullish(),
})
const upload = file.extend({
  url: text,
  headers: z.record(text, z.string()),
  form: z.record(text, z.string()),
})
const workFile = file.extend({ newPath: text })
/**
 * The first element names the tree and any others are folders below it, as in `['files',
 * 'mediaFilesV1', 'default']`. The enum keeps a request from moving files into or out of a tree
 * that is not encrypted.
 */
const treeAndPrefixes = z.tuple([z.enum(ENCRYPTED_TREES)], text)
const relocation = base.extend({
  prefixesFrom: treeAndPrefixes,
  prefixesTo: treeAndPrefixes,
  nameFrom: text,
  nameTo: text,
})

const MEGABYTE = 1024 * 1024

/** A film has no length that is known before, and one without an end would fill the disk. */
async function* leavingRoom(bytes: Bytes, folder: string): Bytes {
  // Bytes passed on since the last look at the disk. With chunks of 1 MB, the 65th is the first to
  // cause one.
  let unchecked = 0
  for await (const chunk of bytes) {
    unchecked += chunk.length
    if (unchecked > 64 * MEGABYTE) {
      // The room asked for is far more than the 64 MB between two checks. Throwing here, before
      // the chunk is passed on, makes the write fail as a whole.
      if (!(await hasRoomFor(1024 * MEGABYTE, folder))) throw new Error('The disk is nearly full')
      unchecked = 0
    }
    yield chunk
  }
}

function segmentsOf({ prefixes, name }: z.output<typeof file>): string[] {
  return [...prefixes, name]
}

/**
 * Splits the tree from the folders and appends the name: `['files', 'mediaFilesV2', 'sync-1']` and
 * `b.jpg` become `['files', ['mediaFilesV2', 'sync-1', 'b.jpg']]`. The pair fits both `move` and
 * `copy`.
 */
function endsOf(request: z.output<typeof relocation>): Parameters<MediaStore['move']> {
  const [fromTree, ...from] = request.prefixesFrom
  const [toTree, ...to] = request.prefixesTo
  return [
    [fromTree, [...from, request.nameFrom]],
    [toTree, [...to, request.nameTo]],
  ]
}

export function registerPersistChannels(context: HostContext, store: MediaStore): void {
  const { channels, platform } = context
  // The size and type are checked on the bytes as they arrive, so for an encrypted thumbnail they
  // concern the encrypted file.
  const downloadOf = ({ url, headers, ...expected }: z.output<typeof remoteFile>) =>
    leavingRoom(
      checkedBytes(download(platform.fetch, url, headers ?? {}), expected),
      context.userDataFolder,
    )

  /** An operation that ends without an answer of its own has succeeded. */
  function handle<Request>(
    channel: keyof MediaRequests,
    request: z.ZodType<Request>,
    operation: (request: Request) => Promise<boolean | void>,
  ) {
    const contract = { argument: jsonText(request), failure: false }
    // Only a missing answer becomes true; a false from the operation stays false.
    channels.handle(channel, contract, async (parsed) => (await operation(parsed)) ?? true)
  }

  // The work copy is plain, so it is written through the cipher and not moved. Its folder is named
  // by the second prefix: with `['mediaFilesV1', 'drive-1']` it is sought in `importer/drive-1`
  // below `cachedFiles`.
  async function moveFromImporter(request: z.output<typeof workFile>) {
    const workFolder = ['importer', request.prefixes[1] ?? '']
    const source = store.path('cachedFiles', [...workFolder, lastSegment(request.newPath)])
    if (!(await exists(source))) return false
    await store.write('incomingFiles', segmentsOf(request), fileBytes(source))
    // The file is safe by now, and must be recorded even if its work copy is still in use.
    await rm(source, { force: true }).catch(console.error)
    return true
  }

  handle('renderer->main:persistResource', remoteFile, (request) =>
    store.write('files', segmentsOf(request), downloadOf(request)),
  )

  handle(
    'renderer->main:persistThumbnailResource',
    remoteFile.extend({ encryption: mediaEncryption.nullish() }),
    (request) => {
      const bytes = downloadOf(request)
      const { encryption } = request
      // The remote encryption comes off before the store adds its own, so all thumbnails are read
      // back in the same way.
      const plain = encryption ? throughCipher(bytes, mediaDecipher(encryption)) : bytes
      return store.write('thumbnailFiles', segmentsOf(request), plain)
    },
  )

  channels.handle(
    'renderer->main:findPersistThumbnailResource',
    { argument: jsonText(folder.extend({ baseFolder: text, nameStart: text })), failure: null },
    async ({ baseFolder, prefixes, nameStart }) => {
      // The schema lets any text through as `baseFolder`, so that a foreign one gets false here
      // and not the null of a failure.
      if (baseFolder !== 'userData') return false
      const thumbnails = store.path('thumbnailFiles', prefixes)
      // Without the folder, `readdir` would throw, and a search that merely finds nothing would be
      // answered as failed.
      await mkdir(thumbnails, { recursive: true })
      return (await readdir(thumbnails)).find((name) => name.startsWith(nameStart))
    },
  )

  // The braces drop the store's answer, so deleting a file that is not there succeeds. The channel
  // for incoming files returns that answer instead.
  handle('renderer->main:deletePersistResource', file, async (request) => {
    await store.delete('files', segmentsOf(request))
  })

  handle('renderer->main:deletePersistedThumbnailFile', file, async (request) => {
    await store.delete('thumbnailFiles', segmentsOf(request))
  })

  handle('renderer->main:deletePersistedIncomingFile', file, (request) =>
    store.delete('incomingFiles', segmentsOf(request)),
  )

  handle('renderer->main:deletePersistResources', folder, ({ prefixes }) =>
    store.removeTrees(['files', 'thumbnailFiles', 'cachedFiles'], prefixes),
  )

  handle('renderer->main:deletePersistCachedResources', folder, async ({ prefixes }) => {
    await store.removeTrees(['thumbnailFiles', 'cachedFiles'], prefixes)
    // The removal can take the cache folder itself, so it is made again with its private mode
    // before any new copy is written.
    await store.makeCacheFolder()
  })

  // The draft keeps the file until the editor closes: a crash may come before the entry is saved.
  handle('renderer->main:moveFromEditorToIncomingPersistedFile', workFile, (request) =>
    store.copy(
      ['draftFiles', editorSegments(lastSegment(request.newPath))],
      ['incomingFiles', segmentsOf(request)],
    ),
  )

  handle('renderer->main:moveFromImporterToIncomingPersistedFile', workFile, moveFromImporter)

  handle('renderer->main:movePersistedIncomingFileAfterUploaded', file, (request) =>
    store.move(['incomingFiles', segmentsOf(request)], ['files', segmentsOf(request)]),
  )

  channels.handle(
    'renderer->main:uploadPersistedIncomingFile',
    { argument: jsonText(upload), failure: null },
    async ({ url, headers, form, ...request }) => {
      const bytes = await store.read('incomingFiles', segmentsOf(request))
      // The error reaches the renderer as null, the same as when no response came.
      if (!bytes) throw new Error('The file to upload is missing')
      const body = new FormData()
      for (const [name, value] of Object.entries(form)) body.set(name, value)
      // Added after the other fields, so it ends the form. The whole file is decrypted into memory
      // for this.
      body.set('file', new Blob([await arrayBuffer(bytes)]), form.alias ?? request.name)
      const response = await platform.fetch(url, { method: 'POST', headers, body })
      // The status is not judged here: a 404 is returned like a 200, and the caller decides.
      return { status: response.status, text: await replyText(response) }
    },
  )

  handle('renderer->main:movePersistedFile', relocation, (request) =>
    store.move(...endsOf(request)),
  )
  handle('renderer->main:copyPersistedFile', relocation, (request) =>
    store.copy(...endsOf(request)),
  )
}
