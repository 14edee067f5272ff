import { randomUUID } from 'node:crypto'
import { access, constants, copyFile, mkdir, rm, stat, writeFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { HostContext } from '@host/app/context'
import { isUnwritable } from '@host/disk/unwritable'
import { lastSegment, removeTree, treePath } from '@host/media/folders'
import { MAX_MEDIA_FILE_SIZE } from '@host/media/limits'
import { heicToJpeg } from '@host/media/pictures/heic'
import { pictureFormat } from '@host/media/pictures/pictureFormat'
import type { PickedFilesResult } from '@shared/channels/files'
import { editorFileAddress } from '@shared/fileAddresses'
import { MediaLimits } from '@shared/journal/mediaTypes'
import { z } from 'zod'
import { chooseFiles, openDialogTexts } from './dialogs'
import { readPickedMetadata } from './photoMetadata'

const NOTHING_PICKED: PickedFilesResult = {
  status: false,
  errorCode: null,
  metadata: null,
  filePaths: [],
}

/** The folder in which picked and recorded files wait for their entry to be saved. */
export function editorPath({ userDataFolder }: HostContext, ...name: string[]): string {
  return treePath(userDataFolder, 'cachedFiles', 'editor', ...name)
}

async function exceededLimit(sources: string[], filesCount: number) {
  for (const source of sources) {
    await access(source, constants.R_OK)
    const stats = await stat(source)
    if (!stats.isFile()) throw new Error('Only files can be attached')
    if (stats.size > MAX_MEDIA_FILE_SIZE) return 'exceed_file_size'
  }
  return filesCount + sources.length > MediaLimits.MEDIA_COUNT_LIMIT ? 'exceed_files_count' : null
}

async function copyPickedFiles(
  context: HostContext,
  sources: string[],
  filesCount: number,
): Promise<PickedFilesResult> {
  const errorCode = await exceededLimit(sources, filesCount)
  if (errorCode) return { ...NOTHING_PICKED, errorCode }

  const copy = async (source: string) => {
    const needsConversion = (await pictureFormat(source)) === 'heic'
    const name = randomUUID() + (needsConversion ? '.jpg' : extname(source))
    const target = editorPath(context, name)
    if (needsConversion) await writeFile(target, await heicToJpeg(source))
    else await copyFile(source, target, constants.COPYFILE_FICLONE)
    return editorFileAddress(name)
  }
  try {
    await mkdir(editorPath(context), { recursive: true })
    const filePaths = await Promise.all(sources.map(copy))
    return { status: true, errorCode: null, metadata: await readPickedMetadata(sources), filePaths }
  } catch (error) {
    if (!isUnwritable(error)) throw error
    return { ...NOTHING_PICKED, errorCode: 'cannot_write' }
  }
}

export function registerPickingChannels(context: HostContext): void {
  const { channels } = context
  const filesCount = z.int().nonnegative()

  channels.handle(
    'renderer->main:pickFiles',
    { argument: openDialogTexts.extend({ filesCount }), failure: NOTHING_PICKED },
    async (request) => {
      if (!context.mainWindow()) return false
      const sources = await chooseFiles(context, request, { multiple: true })
      if (sources.length === 0) return NOTHING_PICKED
      return copyPickedFiles(context, sources, request.filesCount)
    },
  )

  channels.handle(
    'renderer->main:pickedFiles',
    { argument: z.object({ filePaths: z.array(z.string()), filesCount }), failure: NOTHING_PICKED },
    (request) => copyPickedFiles(context, request.filePaths, request.filesCount),
  )

  channels.handle(
    'renderer->main:removePickedFile',
    { argument: z.object({ filePath: z.string() }), failure: false },
    async ({ filePath }) => {
      await rm(editorPath(context, lastSegment(filePath)), { force: true })
      return true
    },
  )

  channels.handle(
    'renderer->main:clearPickedFiles',
    { argument: z.unknown(), failure: undefined },
    () => removeTree(editorPath(context)),
  )
}
