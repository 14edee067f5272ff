/*
 * Runs the gallery against an in-memory IndexedDB, for journals saved by either version's
 * function. Changes are written straight to the tables, and the gallery has to follow without
 * reading all media of the journal again. The tests share one database and run in order.
 */
import 'fake-indexeddb/auto'
import { createMediaStore } from '@shared/journal/mediaStore'
import { saveEntryV1 } from '@shared/journal/v1/entries'
import { saveEntryV2 } from '@shared/journal/v2/entries'
import { entriesTable, mediaIdOf, mediaOfJournal, mediaTable } from '@window/journal/entries'
import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { useGalleryFiles } from './useGalleryFiles'

// The spy still calls the real function, so the files are real while the full reads can be
// counted.
vi.mock(import('@window/journal/entries'), async (load) => {
  const entries = await load()
  return { ...entries, mediaOfJournal: vi.fn(entries.mediaOfJournal) }
})

const files = createMediaStore(async () => true)
const entry = { text: '', type: 'html' as const, entryDate: new Date(), tags: [] }

/**
 * The scope stands in for a component: stopping it ends what the gallery watches, as leaving the
 * page would.
 */
function visit() {
  const scope = effectScope()
  return { gallery: scope.run(() => useGalleryFiles())!, leave: () => scope.stop() }
}

// Only the store is new for each test; what was saved stays in the database.
beforeEach(async () => {
  setActivePinia(createPinia())
  await db.open()
})

test.each([
  ['', saveEntryV1],
  ['sync-1', saveEntryV2],
] as const)(
  'the gallery of "%s" follows each file, and reads all but once',
  async (journal, save) => {
    // The spy is shared by both cases, and the count at the end is for one journal.
    vi.mocked(mediaOfJournal).mockClear()
    useMainStore().selectedLinkedAccountId = journal
    const { gallery, leave } = visit()
    const shows = (types: string[]) =>
      vi.waitFor(() => expect(gallery.value?.map(({ file }) => file.mimeType)).toEqual(types))
    // Waits for the empty answer first, so that the files below arrive as changes to a gallery
    // already read.
    await shows([])

    const id = await save(db, journal, null, entry, files, { added: ['/1.jpg', '/2.png'] })
    await shows(['image/jpeg', 'image/png'])
    const [photo, drawing] = gallery.value!.map(({ file }) => mediaIdOf(file))
    // As a sync does, which leaves the entry alone.
    await mediaTable(journal).update(photo!, { mimeType: 'image/heic' })
    await shows(['image/heic', 'image/png'])
    await mediaTable(journal).delete(drawing!)
    await shows(['image/heic'])
    leave()

    // Saved while no gallery is shown; the next visit must have it all the same, beside the photo
    // that is left.
    await save(db, journal, null, entry, files, { added: ['/3.mp4'] })
    const later = visit()
    await vi.waitFor(() => expect(later.gallery.value).toHaveLength(2))
    await entriesTable(journal).delete(id)
    await vi.waitFor(() => expect(later.gallery.value).toHaveLength(1))
    later.leave()
    // One full read serves both visits and each change between them.
    expect(mediaOfJournal).toHaveBeenCalledTimes(1)
  },
)

test('no photo stands under the name of another journal', async () => {
  const { gallery, leave } = visit()
  // This file was left by the test above, so the test cannot run alone.
  await vi.waitFor(() => expect(gallery.value).toHaveLength(1))
  useMainStore().selectedLinkedAccountId = 'drive-a'
  await nextTick()
  // While the new journal is being read there is no answer, rather than the old journal's files;
  // the empty list comes after.
  expect(gallery.value).toBeUndefined()
  await vi.waitFor(() => expect(gallery.value).toHaveLength(0))
  leave()
})
