import { entriesTable, mediaTable } from '@window/journal/entries'
import { useEntriesAnswer } from '@window/journal/useEntriesAnswer'
import { galleryFiles } from './galleryFiles'

/** All files of the selected journal, once they are wanted and have been read. */
export function useGalleryFiles(areWanted: () => boolean = () => true) {
  return useEntriesAnswer(
    async (journal) => (areWanted() ? galleryFiles(journal) : undefined),
    [areWanted],
    (journal) => [entriesTable(journal), mediaTable(journal)],
  )
}
