import { Readable } from 'node:stream'
import type { HostContext } from '@host/app/context'
import { signalAttention } from '@host/app/window/attention'
import { writeAtomically } from '@host/disk/writeAtomically'
import { bearer, download, throughCipher, type Bytes } from '@host/media/byteStreams'
import { mediaDecipher, mediaEncryption } from '@host/media/endToEnd'
import type { MediaStore } from '@host/media/mediaStore'
import { storedMediaPath, type StoredMediaPath } from '@shared/fileAddresses'
import { z } from 'zod'
import { chooseTarget, saveDialogTexts } from './dialogs'

const saveFileRequest = saveDialogTexts.extend({
  url: z.string(),
  name: z.string(),
  filterNameAll: z.string(),
  encryption: mediaEncryption.nullish(),
  accessToken: z.string().nullish(),
})

const documentPart = z.object({
  // An empty document is a failed one, and must not replace a file.
  base64: z.string().min(1),
  position: z.number().int().min(0).default(0),
})

async function storedFile(store: MediaStore, { incoming, segments }: StoredMediaPath) {
  const bytes = await store.read(incoming ? 'incomingFiles' : 'files', segments)
  if (!bytes) throw new Error('The file is not in the store')
  return bytes
}

/** An empty reply is a failed one, and must not replace a file. */
async function* someBytes(bytes: Bytes): Bytes {
  let isEmpty = true
  for await (const chunk of bytes) {
    isEmpty = false
    yield chunk
  }
  if (isEmpty) throw new Error('The server sent nothing')
}

export function registerSavingChannels(context: HostContext, store: MediaStore): void {
  context.channels.handle(
    'renderer->main:saveFile',
    { argument: saveFileRequest, failure: false },
    async (request) => {
      const { url, name, filterNameAll, encryption, accessToken } = request
      const allFiles = { name: filterNameAll, extensions: ['*'] }
      const target = await chooseTarget(context, request, name, [allFiles])
      if (!target) return null

      const stored = storedMediaPath(url)
      const bytes = stored
        ? await storedFile(store, stored)
        : someBytes(download(context.platform.fetch, url, bearer(accessToken)))
      const plain = encryption ? throughCipher(bytes, mediaDecipher(encryption)) : bytes
      await writeAtomically(target, plain)
      signalAttention(context)
      return true
    },
  )

  let received: Buffer[] = []

  /** Gives what has come of the document, and forgets later parts of one that was given up. */
  function withPart({ base64, position }: z.output<typeof documentPart>): Buffer[] {
    if (received.length < position) throw new Error('A part of the document is missing')
    return [...received.slice(0, position), Buffer.from(base64, 'base64')]
  }

  context.channels.handle(
    'renderer->main:addBase64Part',
    { argument: documentPart },
    (part) => void (received = withPart(part)),
  )

  context.channels.handle(
    'renderer->main:exportBase64',
    {
      argument: saveDialogTexts.extend({ ...documentPart.shape, name: z.string() }),
      failure: false,
    },
    async (request) => {
      const parts = withPart(request)
      received = []
      const target = await chooseTarget(context, request, request.name)
      if (!target) return null
      await writeAtomically(target, Readable.from(parts))
      return true
    },
  )
}
