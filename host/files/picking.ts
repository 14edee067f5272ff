import { randomUUID } from 'node:crypto'
import { existsSync, readdirSync } from 'node:fs'
import { access, constants, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import type { HostContext } from '@host/app/context'
import { isUnwritable } from '@host/disk/unwritable'
import { fileBytes } from '@host/media/byteStreams'
import { editorSegments, lastSegment } from '@host/media/folders'
import { MAX_MEDIA_FILE_SIZE } from '@host/media/limits'
import type { MediaStore } from '@host/media/mediaStore'
import { heicToJpeg } from '@host/media/pictures/heic'
import { nameAsShown, pictureFormat } from '@host/media/pictures/pictureFormat'
import type { PickedFilesResult } from '@shared/channels/files'
import { editorFileAddress } from '@shared/fileAddresses'
import { MediaLimits } from '@shared/journal/mediaTypes'
import { z } from 'zod'
import { AwaitedPicks } from './awaitedPicks'
import { chooseFiles, openDialogTexts } from './dialogs'
import { readPickedMetadata } from './photoMetadata'

const NOTHING_PICKED: PickedFilesResult = {
  status: false,
  errorCode: null,
  metadata: null,
  filePaths: [],
}

/** In milliseconds. A disk that sleeps takes some ten seconds to answer. */
const LONGEST_SILENCE = 30_000

/** A phone or a network's disk that has gone may never answer, and the entry could not be saved meanwhile. */
function answered<Value>(reading: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new Error('The file does not arrive'))
    const silence = setTimeout(giveUp, LONGEST_SILENCE)
    void reading.then(resolve, reject).finally(() => clearTimeout(silence))
  })
}

async function* arrivingBytes(source: string): AsyncGenerator<Buffer> {
  const bytes = fileBytes(source)
  try {
    for (;;) {
      const { done, value } = await answered(bytes.next())
      if (done) return
      yield value
    }
  } finally {
    // Not awaited: it would wait for the answer too.
    bytes.return(undefined).catch(console.error)
  }
}

/** Fails for what is no file: a pipe may never give a byte. */
export async function sizeOfPicked(source: string): Promise<number> {
  await answered(access(source, constants.R_OK))
  const stats = await answered(stat(source))
  if (!stats.isFile()) throw new Error('Only files can be read')
  return stats.size
}

async function exceededLimit(sources: string[], filesCount: number) {
  for (const source of sources) {
    if ((await sizeOfPicked(source)) > MAX_MEDIA_FILE_SIZE) return 'exceed_file_size'
  }
  return filesCount + sources.length > MediaLimits.MEDIA_COUNT_LIMIT ? 'exceed_files_count' : null
}

async function copyPickedFiles(
  store: MediaStore,
  sources: string[],
  filesCount: number,
): Promise<PickedFilesResult> {
  const copy = async (source: string) => {
    const format = await answered(pictureFormat(source))
    const converted =
      format === 'heic' ? await heicToJpeg(await buffer(arrivingBytes(source))) : undefined
    const extension = converted ? '.jpg' : extname(source)
    const name = nameAsShown(randomUUID() + extension, format)
    const bytes = converted ? Readable.from([converted]) : arrivingBytes(source)
    await store.write('draftFiles', editorSegments(name), bytes)
    return name
  }
  try {
    const errorCode = await exceededLimit(sources, filesCount)
    if (errorCode) return { ...NOTHING_PICKED, errorCode }
    const names: string[] = []
    try {
      // Not at once: those that do not answer would hold all of the host's file threads, and nothing else be kept.
      for (const source of sources) names.push(await copy(source))
    } catch (error) {
      // On a full disk, the others would take the room that the entry's text needs.
      await Promise.all(names.map((name) => store.delete('draftFiles', editorSegments(name))))
      throw error
    }
    const filePaths = names.map(editorFileAddress)
    const metadata = await answered(readPickedMetadata(sources)).catch(() => null)
    return { status: true, errorCode: null, metadata, filePaths }
  } catch (error) {
    console.error('Unable to take over a file: ', error)
    return { ...NOTHING_PICKED, errorCode: isUnwritable(error) ? 'cannot_write' : 'cannot_read' }
  }
}

export function registerPickingChannels(context: HostContext, store: MediaStore): AwaitedPicks {
  const { channels } = context
  const filesCount = z.int().nonnegative()
  const filePaths = z.array(z.string())
  const awaited = new AwaitedPicks(context, (sources, count) =>
    copyPickedFiles(store, sources, count),
  )

  channels.handle(
    'renderer->main:pickFiles',
    { argument: openDialogTexts.extend({ filesCount }), failure: NOTHING_PICKED },
    async (request) => {
      if (!context.mainWindow()) return false
      const sources = await chooseFiles(context, request, { multiple: true })
      if (sources.length === 0) return NOTHING_PICKED
      return awaited.take(sources, request.filesCount)
    },
  )

  channels.handle(
    'renderer->main:pickedFiles',
    { argument: z.object({ filePaths, filesCount }), failure: NOTHING_PICKED },
    (request) => awaited.take(request.filePaths, request.filesCount),
  )

  channels.handle(
    'renderer->main:removePickedFile',
    { argument: z.object({ filePath: z.string() }), failure: false },
    async ({ filePath }) => {
      await store.delete('draftFiles', editorSegments(lastSegment(filePath)))
      return true
    },
  )

  channels.handle(
    'renderer->main:clearPickedFiles',
    { argument: z.unknown(), failure: undefined },
    async () => {
      const folder = store.path('draftFiles', ['editor'])
      // Those of this moment: the next entry may be given files before they are gone.
      const names = existsSync(folder) ? readdirSync(folder) : []
      await Promise.all([
        awaited.forgetAll(),
        store.removeTrees(['cachedFiles', 'thumbnailFiles'], ['editor']),
        ...names.map((name) => store.removeTrees(['draftFiles'], ['editor', name])),
      ])
    },
  )

  channels.handle('renderer->main:takeUpPicks', { argument: z.object({ filesCount }) }, (request) =>
    awaited.takeUp(request.filesCount),
  )

  channels.handle(
    'renderer->main:forgetPick',
    { argument: z.object({ filePaths }), failure: undefined },
    (request) => awaited.forget(request.filePaths),
  )
  return awaited
}
