import { Readable } from 'node:stream'
import type { ImportEntryContent } from '@shared/channels/import'
import { mimeTypeForExtension, MediaExtension } from '@shared/journal/mediaTypes'
import { DateTime } from 'luxon'
import { readDataPicture } from '../dataPicture'
import { entryContent, titleHeading } from '../entryContent'
import type { EntryDraft } from '../entryDraft'
import type { ImportRun } from '../importRun'
import { inNamedOrder } from '../namedOrder'
import { enexContentToHtml } from './enexContent'
import { readEnexNotes, type EnexNote } from './enexNotes'

/** Some pictures lie in the text itself, where the editor would drop them. */
async function keepPicture(address: string, draft: EntryDraft): Promise<boolean> {
  const picture = await readDataPicture(address).catch(() => undefined)
  if (picture) await draft.addBytes(() => Readable.from([picture.bytes]), picture.extension)
  return !!picture
}

async function mapEvernoteNote(
  { title, content, created, tasks }: EnexNote,
  draft: EntryDraft,
): Promise<ImportEntryContent> {
  // Only that product can open such a passage, and its user must not part with it unawares.
  if (content.includes('<en-crypt')) draft.reportMissing('Parts')
  const date = DateTime.fromISO(created.trim(), { zone: 'utc' })
  const text = await enexContentToHtml(content, tasks, (address) => keepPicture(address, draft))
  return entryContent({
    text: titleHeading(title) + text,
    type: 'html',
    entryDate: date.isValid ? date.toJSDate() : new Date(),
  })
}

/**
 * Only letters and digits: the extension becomes part of a path and of an address. Never empty: the
 * store names a file by it, and a pasted picture comes without a file name.
 */
function extensionOf(fileName: string, mimeType: string): string {
  const named = /\.([a-z\d]{1,16})$/i.exec(fileName.trim())?.[1]
  const typed = Object.values(MediaExtension).find(
    (extension) => mimeTypeForExtension(extension) === mimeType.trim().toLowerCase(),
  )
  const subtype = /^(?:application|audio|image|video)\/(?:x-)?([a-z\d]{2,5})$/i.exec(
    mimeType.trim(),
  )?.[1]
  return `.${named ?? typed ?? subtype ?? 'bin'}`
}

export async function importEvernote(file: string, run: ImportRun): Promise<void> {
  let index = 0
  for await (const note of readEnexNotes(file, run.workFolder)) {
    await run.importEntry('Evernote', ++index, async (draft) => {
      if (note.damage) throw note.damage
      const references = note.content.matchAll(/<en-media\b[^<>]*?\bhash=["'](\w+)/g)
      const named = Array.from(references, ([, hash]) => hash)
      const resources = inNamedOrder(note.resources, named, ({ hash }) => hash)
      // Counted, since a file that is too large is not read to its end, and so has another hash.
      if (resources.length < new Set(named).size) draft.reportMissing('Files')
      for (const { hasData, estimatedSize, path, fileName, mimeType } of resources) {
        const extension = extensionOf(fileName, mimeType)
        if (!hasData) draft.reportMissing('Files')
        else if (draft.admits(estimatedSize)) await draft.addFile(path, extension)
      }
      return mapEvernoteNote(note, draft)
    })
  }
}
