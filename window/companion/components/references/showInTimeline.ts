import { AppEvent, bus } from '@window/services/bus'
import { nextTick } from 'vue'
import type { Router } from 'vue-router'

/** Leaves a page that has no viewer for the timeline, and shows the entry there. */
export async function showInTimeline(
  router: Router,
  entryId: number,
  mediaFileId: number | null = null,
): Promise<void> {
  const query = { openEntryId: entryId, openMediaFileId: mediaFileId ?? undefined }
  await router.push({ path: '/', query })
  await nextTick()
  bus.emit(AppEvent.OPEN_TIMELINE, { entryId, mediaFileId })
}
