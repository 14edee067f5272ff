import { mediaAddress, pagePictureAddress } from '@shared/fileAddresses'
import type { PreviewPage } from '@shared/frames/preview'
import { escapeHtml } from '@shared/html/escapeHtml'
import { promiseTimeout } from '@vueuse/core'
import type { DetailedEntry } from '@window/journal/entries'
import { fileLabel } from '@window/journal/labels'
import {
  isPlainFile,
  storedMedia,
  storedPicture,
  type MediaFile,
} from '@window/journal/tiles/mediaSources'
import { sanitizeHtml } from '@window/services/sanitizeHtml'
import { entryHeader } from './entryHeader'

const LONGEST_STRETCH_MS = 50

const centred = (html: string) => `<p style="text-align: center">${html}</p>`
const photo = (address: string) =>
  centred(`<img class="photo" alt="" src="${escapeHtml(address)}">`)

async function canBeDrawn(address: string): Promise<boolean> {
  const picture = new Image()
  picture.src = address
  return picture.decode().then(
    () => true,
    () => false,
  )
}

/** On paper, a recording or a document is its name, below the picture that a film or song may have. */
async function mediaHtml(file: MediaFile): Promise<string> {
  if (file.mimeType.startsWith('image/')) {
    return photo(pagePictureAddress(mediaAddress(storedMedia(file))))
  }
  const cover = isPlainFile(file) ? '' : storedPicture(file)
  const picture = cover && (await canBeDrawn(cover)) ? photo(cover) : ''
  return picture + centred(escapeHtml(fileLabel(file)))
}

async function mediaSection(files: MediaFile[]): Promise<string> {
  const paragraphs: string[] = []
  for (const file of files) paragraphs.push(await mediaHtml(file))
  return files.length > 0 ? `${paragraphs.join('')}<p></p>` : ''
}

function withoutLinkTargets(html: string): string {
  const template = document.createElement('template')
  template.innerHTML = html
  for (const link of template.content.querySelectorAll('a')) link.replaceWith(...link.childNodes)
  return template.innerHTML
}

async function pageOf(details: DetailedEntry, temperatureUnit: string): Promise<PreviewPage> {
  const { text, type } = details.entry
  const head = entryHeader(details, temperatureUnit) + (await mediaSection(details.media))
  // The frame reads Markdown as the viewer does, which shows the same frame.
  return type === 'html'
    ? { head, type, text: withoutLinkTargets(sanitizeHtml(text ?? '')) }
    : { head, type: 'md', text: text ?? '' }
}

/** Each entry on a page of its own. The window answers meanwhile. */
export async function exportPages(
  entries: DetailedEntry[],
  temperatureUnit: string,
): Promise<PreviewPage[]> {
  const pages: PreviewPage[] = []
  let resumed = performance.now()
  for (const details of entries) {
    pages.push(await pageOf(details, temperatureUnit))
    if (performance.now() - resumed < LONGEST_STRETCH_MS) continue
    await promiseTimeout(0)
    resumed = performance.now()
  }
  return pages
}
