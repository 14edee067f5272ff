import type { HostContext } from '@host/app/context'
import { removeStaleDrafts } from '@host/disk/writeAtomically'
import { filesSchemeHandler } from './filesScheme'
import { ENCRYPTED_TREES } from './folders'
import { MediaStore } from './mediaStore'
import { registerPersistChannels } from './persistChannels'
import { Thumbnails } from './thumbnails'

/** Only drafts go. A whole file without a row may be the last copy of a photo. */
async function sweepDrafts(store: MediaStore): Promise<void> {
  for (const tree of ENCRYPTED_TREES) await removeStaleDrafts(store.path(tree))
}

export async function startMedia(context: HostContext): Promise<void> {
  const store = new MediaStore(context)
  const resetMediaStore = async () => {
    await store.removeTrees([...ENCRYPTED_TREES, 'cachedFiles', 'logFiles'])
    await store.makeCacheFolder()
  }

  // A crash leaves plain copies behind.
  await store.removeTrees(['cachedFiles']).catch(console.error)
  await store.makeCacheFolder()
  // The window does not wait for a walk through every file.
  sweepDrafts(store).catch(console.error)
  context.onQuit(() => store.endCopies())
  context.onReset(resetMediaStore)

  registerPersistChannels(context, store)
  const thumbnails = new Thumbnails(context, store)
  context.platform.web.handleScheme('rideva-files', filesSchemeHandler(store, thumbnails))
}
