import type { PreviewOptions } from '@shared/frames/preview'
import type { TocEntry } from '../../formats/conversion'
import type { ScreenplayParseResult } from '../../formats/screenplay/syntaxTree'

export interface PreviewResult {
  html: string
  /** What `html` consists of, where it is a document of pages. */
  pages?: string[] | undefined
  previewType: 'markdown' | 'fountain' | ''
  /** The front matter, or a screenplay's title page. */
  yaml: Record<string, unknown>
  tocs: TocEntry[]
  /** The print format that a screenplay's title page names. */
  printFormat?: string
  /** A screenplay's syntax tree, from which each export takes the form that it needs. */
  screenplay?: ScreenplayParseResult
  /** The Fountain text from which it was read. */
  source?: string | undefined
  /** The view form, where `html` is another: FDX is shown in the editor form. */
  viewHtml?: string
  /** What copied lines are as plain text, where that is not their words alone. */
  writeLines?: ((html: string) => string) | undefined
}

export interface PreviewInput {
  text: string
  mode: 'view' | 'print'
  options: PreviewOptions
  /** The paper in millimetres; zero outside the paper layout. */
  pageSize: { x: number; y: number }
  changeFontFamily(family: string): void
}
