import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { HostContext } from '@host/app/context'
import { removeTree, treePath } from '@host/media/folders'
import { z } from 'zod'
import { chooseFiles, openDialogTexts } from './dialogs'
import { replaceTree } from './replaceTree'

const MAX_LONG_SIDE = 1500

async function resizeWallpaper(source: string, target: string): Promise<void> {
  const { default: sharp } = await import('sharp')
  // Given a path, the library would keep the user's file open in its cache.
  const picture = sharp(await readFile(source)).autoOrient()
  const { width, height } = (await picture.metadata()).autoOrient
  const longSide = Math.max(width, height)
  if (longSide > MAX_LONG_SIDE) {
    const scaled = (side: number) => Math.max(1, Math.floor((side * MAX_LONG_SIDE) / longSide))
    picture.resize(scaled(width), scaled(height), { fit: 'fill' })
  }
  await picture.toFile(target)
}

export function registerWallpaperChannels(context: HostContext): void {
  const { channels, userDataFolder } = context

  channels.handle(
    'renderer->main:pickWallpaper',
    { argument: openDialogTexts, failure: false },
    async (texts) => {
      const [source] = context.mainWindow() ? await chooseFiles(context, texts) : []
      if (!source) return false
      await replaceTree(userDataFolder, 'wallpaperFiles', (folder) =>
        resizeWallpaper(source, join(folder, basename(source))),
      )
      return true
    },
  )

  channels.handle(
    'renderer->main:deleteWallpaper',
    { argument: z.unknown(), failure: false },
    async () => {
      await removeTree(treePath(userDataFolder, 'wallpaperFiles'))
      return true
    },
  )
}
