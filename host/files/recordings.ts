import { randomUUID } from 'node:crypto'
import { readdir, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { Readable } from 'node:stream'
import type { HostContext } from '@host/app/context'
import { withScratchFolder } from '@host/disk/scratchFolder'
import { inSpareRoom } from '@host/disk/spareRoom'
import { fileBytes } from '@host/media/byteStreams'
import { convert } from '@host/media/ffmpeg'
import { editorSegments, exists } from '@host/media/folders'
import type { MediaStore } from '@host/media/mediaStore'
import { editorFileAddress } from '@shared/fileAddresses'
import { z } from 'zod'
import type { AwaitedPicks } from './awaitedPicks'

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
type RecordingKind = keyof typeof OUTPUTS

/** The MIME subtypes of what the window keeps in parts. */
const TAKES = { image: 'jpeg', video: 'webm', audio: 'webm' }
type TakeKind = keyof typeof TAKES

/** The parts of a take that is not in its entry yet. They outlast the window, but not their entry. */
const PARTS = editorSegments('recording')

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
  kind: RecordingKind,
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

/** Gives the name of the working copy. */
function saveTake(
  context: HostContext,
  store: MediaStore,
  bytes: Uint8Array,
  kind: string | undefined,
  subtype: string,
): Promise<string> {
  return inSpareRoom(context.userDataFolder, () =>
    kind === 'video' || kind === 'audio'
      ? saveConverted(context, store, bytes, subtype, kind)
      : savePhoto(store, bytes, subtype),
  )
}

async function joinParts(store: MediaStore): Promise<{ bytes: Uint8Array; kind: TakeKind }> {
  const names = (await readdir(store.path('draftFiles', PARTS))).sort()
  const chunks: Uint8Array[] = []
  for (const name of names) {
    for await (const chunk of (await store.read('draftFiles', [...PARTS, name])) ?? []) {
      chunks.push(chunk)
    }
  }
  return { bytes: Buffer.concat(chunks), kind: extname(names[0] ?? '').slice(1) as TakeKind }
}

export function registerRecordingChannels(
  context: HostContext,
  store: MediaStore,
  awaited: AwaitedPicks,
): void {
  const arrayBuffer = z.union([z.instanceof(ArrayBuffer), z.instanceof(Uint8Array)])
  const argument = z.object({ arrayBuffer, type: z.string(), name: z.string().optional() })
  const part = z.object({
    arrayBuffer,
    kind: z.enum(['image', 'audio', 'video']),
    position: z.int().min(0),
  })
  const dropParts = () => store.removeTrees(['draftFiles'], PARTS)

  async function save({ arrayBuffer, type }: z.infer<typeof argument>): Promise<string> {
    const [, kind, subtype] = /^(image|video|audio)\/([\w+-]+)\s*(?:;|$)/.exec(type) ?? []
    if (!subtype) return ''
    const bytes = arrayBuffer instanceof Uint8Array ? arrayBuffer : new Uint8Array(arrayBuffer)
    try {
      return editorFileAddress(await saveTake(context, store, bytes, kind, subtype))
    } catch (error) {
      console.error(`Save ${kind} failed: `, error)
      return ''
    }
  }

  context.channels.handle(
    'renderer->main:saveRecordedFile',
    { argument, failure: '' },
    async (file) => (file.name ? awaited.takeBytes(file.name, save(file)) : save(file)),
  )
  context.channels.handle(
    'renderer->main:keepRecordedPart',
    { argument: part, failure: undefined },
    async ({ arrayBuffer, kind, position }) => {
      if (position === 0) await dropParts()
      // Names of one length, so that their order is that of the parts.
      const name = `${String(position).padStart(8, '0')}.${kind}`
      const bytes = new Uint8Array(arrayBuffer)
      await inSpareRoom(context.userDataFolder, () =>
        store.write('draftFiles', [...PARTS, name], Readable.from([bytes])),
      )
    },
  )
  context.channels.handle(
    'renderer->main:dropRecordedParts',
    { argument: z.unknown(), failure: undefined },
    dropParts,
  )
  context.channels.handle(
    'renderer->main:saveRecordedParts',
    { argument: z.unknown(), failure: '' },
    async () => {
      if (!(await exists(store.path('draftFiles', PARTS)))) return ''
      const { bytes, kind } = await joinParts(store)
      return editorFileAddress(await saveTake(context, store, bytes, kind, TAKES[kind]))
    },
  )
}
