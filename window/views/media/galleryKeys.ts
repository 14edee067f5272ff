/*
 * Finds a file's place in the gallery's rows and the file that a step from there leads to, or
 * `undefined` beyond the ends.
 */
import { mediaIdOf } from '@window/journal/entries'
import type { GalleryFile, GalleryRow } from './galleryFiles'

type FileId = ReturnType<typeof mediaIdOf>

interface Place {
  row: number
  column: number
}

export function placeOf(rows: GalleryRow[], id: FileId): Place | undefined {
  for (const [row, { files }] of rows.entries()) {
    const column = files.findIndex(({ file }) => mediaIdOf(file) === id)
    if (column >= 0) return { row, column }
  }
  return undefined
}

/** Rows can be short, since each month begins one. */
export function fileBelow(
  rows: GalleryRow[],
  { row, column }: Place,
  by: number,
): GalleryFile | undefined {
  const { files = [] } = rows[row + by] ?? {}
  // A shorter row gives its last file; without a row the index is -1, which finds nothing.
  return files[Math.min(column, files.length - 1)]
}

export function fileAfter(
  rows: GalleryRow[],
  { row, column }: Place,
  by: number,
): GalleryFile | undefined {
  // Past the row's end, 1 leads to the next row's first file and -1 to the previous row's last.
  return rows[row]?.files[column + by] ?? rows[row + by]?.files.at(by > 0 ? 0 : -1)
}
