import { readFile, writeFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import type { HostContext } from '@host/app/context'
import { removeTree, treePath } from '@host/media/folders'
import { drawPicture } from '@host/media/pictures/drawPicture'
import { z } from 'zod'
import { chooseFiles, openDialogTexts } from './dialogs'
import { sizeOfPicked } from './picking'
import { replaceTree } from './replaceTree'

const MAX_LONG_SIDE = 1500

/** A name that begins with a dot is a system's own, and is never shown. */
const shownName = (source: string) => basename(source).replace(/^\.+/, 'wallpaper.')

async function resizeWallpaper(source: string, target: string): Promise<void> {
  const format = extname(target).slice(1)
  const picture = await drawPicture('wallpaper', await readFile(source), MAX_LONG_SIDE, format)
  await writeFile(target, picture)
}

export function registerWallpaperChannels(context: HostContext): void {
  const { channels, userDataFolder } = context

  channels.handle(
    'renderer->main:pickWallpaper',
    { argument: openDialogTexts, failure: false },
    async (texts) => {
      const [source] = context.mainWindow() ? await chooseFiles(context, texts) : []
      if (!source) return false
      await sizeOfPicked(source)
      await replaceTree(userDataFolder, 'wallpaperFiles', (folder) =>
        resizeWallpaper(source, join(folder, shownName(source))),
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
