import type { HostContext } from '@host/app/context'
import { filesSchemeHandler } from './filesScheme'
import { MediaStore } from './mediaStore'
import { registerPersistChannels } from './persistChannels'
import { Thumbnails } from './thumbnails'

export async function startMedia(context: HostContext): Promise<void> {
  const store = new MediaStore(context)
  const clearCachedFiles = () => store.removeTrees(['cachedFiles'])
  const resetMediaStore = () =>
    store.removeTrees(['files', 'thumbnailFiles', 'cachedFiles', 'incomingFiles', 'logFiles'])

  // A crash leaves plain copies behind.
  await clearCachedFiles().catch(console.error)
  context.onQuit(clearCachedFiles)
  context.onReset(resetMediaStore)

  registerPersistChannels(context.channels, store)
  const thumbnails = new Thumbnails(context, store)
  context.platform.web.handleScheme('rideva-files', filesSchemeHandler(store, thumbnails))
}
