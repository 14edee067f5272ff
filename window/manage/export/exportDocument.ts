import { mediaAddress, pagePictureAddress } from '@shared/fileAddresses'
import { escapeHtml } from '@shared/html/escapeHtml'
import type { EntryV1, MediaFileV1 } from '@shared/journal/records'
import { markdownToHtml } from '@shared/text/markdownToHtml'
import { promiseTimeout } from '@vueuse/core'
import { storedMedia, storedPicture } from '@window/journal/tiles/mediaSources'
import { sanitizeHtml } from '@window/services/sanitizeHtml'
import { entryHeader } from './entryHeader'

export interface ExportEntryBundle {
  entryV1: EntryV1
  mediaFilesV1: MediaFileV1[]
}

const LONGEST_STRETCH_MS = 50
const PAGE_BREAK = '<div class="pageBreak"></div>'

function printedPicture(file: MediaFileV1): string {
  const isPhoto = file.mimeType.startsWith('image/')
  return isPhoto ? pagePictureAddress(mediaAddress(storedMedia(file))) : storedPicture(file)
}

function pictures(files: MediaFileV1[]): string {
  const paragraphs = files.map(
    (file) =>
      `<p style="text-align: center"><img class="photo" alt="" src="${escapeHtml(printedPicture(file))}"></p>`,
  )
  return files.length > 0 ? `${paragraphs.join('')}<p></p>` : ''
}

function withoutLinkTargets(html: string): string {
  const template = document.createElement('template')
  template.innerHTML = html
  for (const link of template.content.querySelectorAll('a')) link.replaceWith(...link.childNodes)
  return template.innerHTML
}

/** Each text is sanitised alone, so that an unclosed element cannot swallow the entries after it. */
function entryText({ type, text }: EntryV1): string {
  if (!type || type === 'markdown') return sanitizeHtml(markdownToHtml(text))
  return withoutLinkTargets(sanitizeHtml(text))
}

/** The entries as one HTML document, each on a page of its own. The window answers meanwhile. */
export async function buildExporterDocument(
  bundles: ExportEntryBundle[],
  temperatureUnit: string,
): Promise<string> {
  const pages: string[] = []
  let resumed = performance.now()
  for (const { entryV1, mediaFilesV1 } of bundles) {
    pages.push(entryHeader(entryV1, temperatureUnit) + pictures(mediaFilesV1) + entryText(entryV1))
    if (performance.now() - resumed < LONGEST_STRETCH_MS) continue
    await promiseTimeout(0)
    resumed = performance.now()
  }
  return pages.join(PAGE_BREAK)
}
