/** The form of document HTML a reader makes: for the editor, for the screen or for paper. */
export type ConversionMode = 'edit' | 'view' | 'print'

/** One heading of a converted document; `id` is the heading's `id` attribute. */
export interface TocEntry {
  id: string
  level: number
  text: string
}

export interface Conversion<Metadata = Record<string, never>> {
  value: string
  metadata: Metadata
}
