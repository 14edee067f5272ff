import { entryDays } from '@window/journal/entryDays'
import { useEntriesAnswer } from '@window/journal/useEntriesAnswer'
import { useJournalQuery } from '@window/journal/useJournalQuery'
import { computed } from 'vue'
import { galleryFiles, mediaByEntry, type GalleryFile } from './galleryFiles'

/** All files of the selected journal, once they are wanted and have been read. */
export function useGalleryFiles(areWanted: () => boolean = () => true) {
  const media = useJournalQuery(
    async (journal) =>
      areWanted() ? { journal, byEntry: await mediaByEntry(journal) } : undefined,
    [areWanted],
  )
  const entries = useEntriesAnswer(
    async (journal) => (areWanted() ? { journal, days: await entryDays.ask(journal) } : undefined),
    [areWanted],
  )
  return computed<GalleryFile[] | undefined>((before) =>
    media.value && media.value.journal === entries.value?.journal
      ? galleryFiles(entries.value.days, media.value.byEntry)
      : before,
  )
}
