/*
 * Turns media ids of one sync drive into files for display. Each id is looked up in the local
 * database; those without a row are fetched from the service in parallel, and `items` joins both
 * results in the order of the ids. A change of drive or ids starts a new load, and a counter
 * discards the outcome of an overtaken one.
 */
import type { MediaFileV2 } from '@shared/journal/records'
import { getSyncDriveFile } from '@window/accounts/clients/syncDriveContent'
import { signedInClient } from '@window/accounts/remote/remoteDrive'
import type { ShownMediaFileV2 } from '@window/journal/tiles/mediaSources'
import { db } from '@window/services/database'
import { useLiveQuery } from '@window/services/useLiveQuery'
import { computed, ref, shallowRef, watch } from 'vue'
import { createCounter } from '../../core/scope'
import { displayFile } from './citedEntries'

const DISPLAY_FIELDS = ['id', 'entryRef', 'mimeType', 'ext', 'fileMetadataDate']

/** Only a row of this computer has a `jId`, and only that can be opened. */
export type ReferencedFile = MediaFileV2 | (ShownMediaFileV2 & { jId?: undefined })

/** The files in the given order: the live local row, else what the service says of the file. */
export function useReferencedMedia(syncDriveId: () => string, mediaIds: () => string[]) {
  // Joined to a string, the ids compare by value: a new array with the same ids starts no new
  // load.
  const sources = [syncDriveId, () => mediaIds().join()]
  const journal = () => `sync-${syncDriveId()}`
  const readLocal = () =>
    Promise.all(
      mediaIds().map((externalId) =>
        db.mediaFilesV2.get({ linkedAccountId: journal(), externalId }),
      ),
    )

  const local = useLiveQuery(readLocal, [], sources)
  const remote = shallowRef<(ShownMediaFileV2 | undefined)[]>([])
  const loading = ref(false)
  const failed = ref(false)
  const loads = createCounter()

  async function fetchFile(id: string) {
    const reply = await getSyncDriveFile(
      await signedInClient(),
      syncDriveId(),
      id,
      ['small'],
      DISPLAY_FIELDS,
    )
    return reply?.data?.id ? displayFile(journal(), reply.data) : undefined
  }

  async function fetchMissing() {
    const ids = mediaIds()
    const rows = await readLocal()
    return Promise.all(ids.filter((_, at) => !rows[at]).map(fetchFile))
  }

  async function loadReferencedMedia(): Promise<void> {
    const isLatest = loads.next()
    loading.value = true
    // One failed fetch rejects the whole batch. The catch then yields undefined, which tells a
    // failure from an empty list, where nothing was missing.
    const files = await fetchMissing().catch(console.error)
    // The newer load now owns `loading` and `failed`, so an overtaken one leaves them alone.
    if (!isLatest()) return
    remote.value = files ?? []
    failed.value = !files
    loading.value = false
  }

  watch(sources, loadReferencedMedia, { immediate: true })

  const items = computed(() => {
    const known: (ReferencedFile | undefined)[] = [...local.value, ...remote.value]
    // Local rows stand first in `known` and win over fetched files. An id found in neither is
    // dropped, so the list can be shorter than the ids.
    return mediaIds().flatMap((id) => known.find((file) => file?.externalId === id) ?? [])
  })

  return { items, loading, failed }
}
