import 'fake-indexeddb/auto'
import { createMediaStore } from '@shared/journal/mediaStore'
import { saveEntryV1 } from '@shared/journal/v1/entries'
import { mediaOfJournal } from '@window/journal/entries'
import { db } from '@window/services/database'
import { useMainStore } from '@window/services/mainStore'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { useGalleryFiles } from './useGalleryFiles'

vi.mock(import('@window/journal/entries'), async (load) => {
  const entries = await load()
  return { ...entries, mediaOfJournal: vi.fn(entries.mediaOfJournal) }
})

const files = createMediaStore(async () => true)

function visit(isReturning: boolean) {
  const scope = effectScope()
  const gallery = scope.run(() => useGalleryFiles(undefined, isReturning))!
  return { gallery, leave: () => scope.stop() }
}

test('whoever returns to a place need not wait until all files have been read again', async () => {
  setActivePinia(createPinia())
  const entry = {
    text: '',
    type: 'html' as const,
    entryDate: new Date(),
    timezone: 'UTC',
    tags: [],
  }
  await saveEntryV1(db, '', null, entry, files, { added: ['/photo.jpg'] })
  const first = visit(false)
  await vi.waitFor(() => expect(first.gallery.value).toHaveLength(1))
  first.leave()

  vi.mocked(mediaOfJournal).mockReturnValue(new Promise(() => {}))
  const [anew, back] = [visit(false), visit(true)]
  await vi.waitFor(() => expect(back.gallery.value).toHaveLength(1))
  expect(anew.gallery.value).toBeUndefined()
  anew.leave()
  back.leave()
})

test('no photo stands under the name of another journal', async () => {
  vi.mocked(mediaOfJournal).mockReset()
  setActivePinia(createPinia())
  const { gallery, leave } = visit(false)
  await vi.waitFor(() => expect(gallery.value).toHaveLength(1))
  useMainStore().selectedLinkedAccountId = 'drive-a'
  await nextTick()
  expect(gallery.value).toBeUndefined()
  await vi.waitFor(() => expect(gallery.value).toHaveLength(0))
  leave()
})
