import type { HostContext } from '@host/app/context'
import { MediaStore } from '@host/media/mediaStore'
import { registerCoachChannels } from './coachProgram'
import { registerPickingChannels } from './picking'
import { registerRecordingChannel } from './recordings'
import { registerSavingChannels } from './saving'
import { registerWallpaperChannels } from './wallpaper'
import { registerZipExportChannels } from './zipExport'

export function startFiles(context: HostContext): void {
  registerPickingChannels(context)
  registerRecordingChannel(context)
  registerSavingChannels(context)
  registerZipExportChannels(context, new MediaStore(context))
  registerCoachChannels(context)
  registerWallpaperChannels(context)
}
