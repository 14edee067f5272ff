import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import type { HostContext } from '@host/app/context'
import { withScratchFolder } from '@host/disk/scratchFolder'
import { fileBytes } from '@host/media/byteStreams'
import { convert } from '@host/media/ffmpeg'
import { editorSegments } from '@host/media/folders'
import type { MediaStore } from '@host/media/mediaStore'
import { editorFileAddress } from '@shared/fileAddresses'
import { z } from 'zod'

/** FFmpeg's name for each container that a recorder may deliver, by MIME subtype. */
const INPUT_FORMATS = new Map([
  ['webm', 'matroska'],
  ['x-matroska', 'matroska'],
  ['mp4', 'mov'],
  ['quicktime', 'mov'],
  ['ogg', 'ogg'],
  ['wav', 'wav'],
  ['x-wav', 'wav'],
  ['mpeg', 'mp3'],
  ['mp3', 'mp3'],
])

const OUTPUTS = {
  // A browser's recording names no frame rate, which FFmpeg takes for 1000 frames a second.
  video: { outputFormat: 'mp4', options: ['-r', '30', '-max_muxing_queue_size', '4096'] },
  audio: { outputFormat: 'mp3', options: [] },
}

async function savePhoto(store: MediaStore, bytes: Uint8Array, subtype: string) {
  const name = `${randomUUID()}.${subtype}`
  await store.write('draftFiles', editorSegments(name), Readable.from([bytes]))
  return name
}

async function saveConverted(
  context: HostContext,
  store: MediaStore,
  bytes: Uint8Array,
  subtype: string,
  kind: keyof typeof OUTPUTS,
) {
  const inputFormat = INPUT_FORMATS.get(subtype)
  if (!inputFormat) throw new Error(`Unknown kind of recording "${subtype}"`)
  const name = `${randomUUID()}.${OUTPUTS[kind].outputFormat}`

  await withScratchFolder(context.userDataFolder, async (folder) => {
    const input = join(folder, 'recording')
    await writeFile(input, bytes)
    const output = join(folder, name)
    await convert(context.settings, { input, inputFormat, output, ...OUTPUTS[kind] })
    await store.write('draftFiles', editorSegments(name), fileBytes(output))
  })
  return name
}

export function registerRecordingChannel(context: HostContext, store: MediaStore): void {
  const argument = z.object({
    arrayBuffer: z.union([z.instanceof(ArrayBuffer), z.instanceof(Uint8Array)]),
    type: z.string(),
  })

  context.channels.handle(
    'renderer->main:saveRecordedFile',
    { argument, failure: '' },
    async ({ arrayBuffer, type }) => {
      const [, kind, subtype] = /^(image|video|audio)\/([\w+-]+)\s*(?:;|$)/.exec(type) ?? []
      if (!subtype) return ''
      const bytes = arrayBuffer instanceof Uint8Array ? arrayBuffer : new Uint8Array(arrayBuffer)
      try {
        const name = await (kind === 'video' || kind === 'audio'
          ? saveConverted(context, store, bytes, subtype, kind)
          : savePhoto(store, bytes, subtype))
        return editorFileAddress(name)
      } catch (error) {
        console.error(`Save ${kind} failed: `, error)
        return ''
      }
    },
  )
}
