import { entryDays } from '@window/journal/entryDays'
import { useEntriesAnswer } from '@window/journal/useEntriesAnswer'
import { useJournalQuery } from '@window/journal/useJournalQuery'
import { computed } from 'vue'
import { galleryFiles, mediaByEntry, type GalleryFile } from './galleryFiles'

interface MediaOfJournal {
  journal: string
  byEntry: Awaited<ReturnType<typeof mediaByEntry>>
}

let lastRead: MediaOfJournal | undefined

async function readMedia(journal: string): Promise<MediaOfJournal> {
  lastRead = { journal, byEntry: await mediaByEntry(journal) }
  return lastRead
}

/**
 * All files of the selected journal, once they are wanted and have been read. Whoever returns to a place
 * among them sees at first those that were read last.
 */
export function useGalleryFiles(areWanted: () => boolean = () => true, isReturning = false) {
  const latest = useJournalQuery(
    async (journal) => (areWanted() ? readMedia(journal) : undefined),
    [areWanted],
  )
  const entries = useEntriesAnswer(
    async (journal) => (areWanted() ? { journal, days: await entryDays.ask(journal) } : undefined),
    [areWanted],
  )
  return computed<GalleryFile[] | undefined>(() => {
    const media = latest.value ?? (isReturning ? lastRead : undefined)
    return media && media.journal === entries.value?.journal
      ? galleryFiles(entries.value.days, media.byEntry)
      : undefined
  })
}
