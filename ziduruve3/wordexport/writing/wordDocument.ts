import { Document, Packer, TableOfContents, type ISectionOptions } from 'docx'
import type { DocxMode, Section } from '../model'
import { config } from '../templates/numbering'
import { BlockWriter } from './blockWriter'
import type { PictureLoader } from './runs'

function contentsSection(): ISectionOptions {
  const field = { hyperlink: true, headingStyleRange: '1-5', beginDirty: true }
  return { children: [new TableOfContents('Table Of Contents', field)] }
}

/** Gives the package. */
export async function buildWordDocument(
  model: Section[],
  { mode, toc, loadPicture }: { mode: DocxMode; toc: boolean; loadPicture: PictureLoader },
): Promise<ArrayBuffer> {
  const styles = await (mode === 'screenplay'
    ? import('../templates/styles-ft')
    : import('../templates/styles'))

  const writer = new BlockWriter(loadPicture)
  const sections = toc ? [contentsSection()] : []
  for (const blocks of model) sections.push({ children: await writer.buildWordBlocks(blocks) })

  // The part is replaced whole: given as an option, it would be mixed with the writer's own styles.
  const stylesPart = { path: 'word/styles.xml', data: styles.default }
  const document = new Document({ numbering: { config }, sections })
  return Packer.toArrayBuffer(document, false, [stylesPart])
}
