import { Document, Packer, TableOfContents, type ISectionOptions } from 'docx'
import type { DocxMode, Section } from '../model'
import { config } from '../templates/numbering'
import { BlockWriter } from './blockWriter'
import type { PictureLoader } from './runs'

function contentsSection(): ISectionOptions {
  const field = { hyperlink: true, headingStyleRange: '1-5', beginDirty: true }
  return { children: [new TableOfContents('Table Of Contents', field)] }
}

/** Most of the time goes into pictures, on which several processors can work. */
const AT_ONCE = 4

async function inTurns<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = []
  const queue = items.entries()
  const serve = async () => {
    for (const [at, item] of queue) results[at] = await work(item)
  }
  await Promise.all(Array.from({ length: AT_ONCE }, serve))
  return results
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
  sections.push(
    ...(await inTurns(model, async (blocks) => ({
      children: await writer.buildWordBlocks(blocks),
    }))),
  )

  // The part is replaced whole: given as an option, it would be mixed with the writer's own styles.
  const stylesPart = { path: 'word/styles.xml', data: styles.default }
  const document = new Document({ numbering: { config }, sections })
  return Packer.toArrayBuffer(document, false, [stylesPart])
}
