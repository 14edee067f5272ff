import type { HostContext } from '@host/app/context'
import { MediaStore } from '@host/media/mediaStore'
import { registerCoachChannels } from './coachProgram'
import { registerPickingChannels } from './picking'
import { registerRecordingChannels } from './recordings'
import { registerSavingChannels } from './saving'
import { registerWallpaperChannels } from './wallpaper'
import { registerZipExportChannels } from './zipExport'

export function startFiles(context: HostContext): void {
  const store = new MediaStore(context)
  registerRecordingChannels(context, store, registerPickingChannels(context, store))
  registerSavingChannels(context, store)
  registerZipExportChannels(context, store)
  registerCoachChannels(context)
  registerWallpaperChannels(context)
}
