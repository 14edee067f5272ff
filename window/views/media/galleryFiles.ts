import { dayOf, type Day } from '@window/journal/dateLabels'
import { mediaIdOf, mediaOfEntry } from '@window/journal/entries'
import { entryMonths } from '@window/journal/entryDays'
import { entryMedia } from '@window/journal/entryMedia'
import { newestEntries } from '@window/journal/queries'
import type { MediaFile } from '@window/journal/tiles/mediaSources'

export interface GalleryFile {
  file: MediaFile
  /** Perhaps another one of its month. */
  day: Day
}

export interface GalleryRow {
  key: string
  files: GalleryFile[]
  /** Set on the first row of a month. */
  month?: Day
}

/** By their entries' days, newest first: a file's own date is only when it was attached. */
export async function galleryFiles(journal: string): Promise<GalleryFile[]> {
  const [days, byEntry] = await Promise.all([entryMonths(journal), entryMedia.ask(journal)])
  return days.flatMap((day) => (byEntry.get(day.id) ?? []).map((file) => ({ file, day })))
}

/** The files of so many of the newest entries: the first screen need not wait for a long journal. */
export async function newestFiles(journal: string, entries: number): Promise<GalleryFile[]> {
  const files = (await newestEntries(journal, entries)).map(async (entry) => {
    const day = dayOf(entry)
    return (await mediaOfEntry(entry)).map((file) => ({ file, day }))
  })
  return (await Promise.all(files)).flat()
}

export function galleryRows(files: GalleryFile[], columns: number): GalleryRow[] {
  const rows: GalleryRow[] = []
  for (const item of files) {
    const row = rows.at(-1)
    const before = row?.files[0]?.day
    const sameMonth = before?.year === item.day.year && before.month === item.day.month
    if (row && sameMonth && row.files.length < columns) {
      row.files.push(item)
    } else {
      const month = sameMonth ? undefined : item.day
      rows.push({ key: String(mediaIdOf(item.file)), files: [item], month })
    }
  }
  return rows
}
