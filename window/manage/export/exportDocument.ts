/*
 * Builds the pages that the preview frame lays out for print or a Word file. Entries are handled
 * one after another: each yields a head, made of its header and its media, and a text that goes on
 * as HTML or Markdown. Media that cannot be read or are still to be fetched stay in the head as
 * pictures, so that their absence shows up once the frame has tried to draw them.
 */
import { mediaAddress, pagePictureAddress } from '@shared/fileAddresses'
import type { PreviewPage } from '@shared/frames/preview'
import { escapeHtml } from '@shared/html/escapeHtml'
import type { FileToDownloadV1 } from '@shared/journal/records'
import { promiseTimeout } from '@vueuse/core'
import { entryIdOf, type DetailedEntry } from '@window/journal/entries'
import { fileLabel } from '@window/journal/labels'
import {
  isPlainFile,
  storedMedia,
  storedPicture,
  type MediaFile,
} from '@window/journal/tiles/mediaSources'
import { isReadable } from '@window/services/host/fetchableUrl'
import { sanitizeHtml } from '@window/services/sanitizeHtml'
import { entryHeader } from './entryHeader'
import type { UnfetchedMedia } from './missingMedia'

const LONGEST_STRETCH_MS = 50

const centred = (html: string) => `<p style="text-align: center">${html}</p>`
const photo = (address: string) =>
  centred(`<img class="photo" alt="" src="${escapeHtml(address)}">`)

/**
 * A picture that fails to load rejects `decode()`. Both outcomes become a boolean, so a broken
 * cover does not end the export.
 */
async function canBeDrawn(address: string): Promise<boolean> {
  const picture = new Image()
  picture.src = address
  return picture.decode().then(
    () => true,
    () => false,
  )
}

/**
 * On paper, a recording or a document is its name, below the picture that a film or song may have. One that
 * cannot be read stands there as a photo, which the frame then misses like any other.
 */
async function mediaHtml(file: MediaFile): Promise<string> {
  const address = mediaAddress(storedMedia(file))
  if (file.mimeType.startsWith('image/')) return photo(pagePictureAddress(address))
  const cover = isPlainFile(file) ? '' : storedPicture(file)
  const hasCover = cover && (await canBeDrawn(cover))
  // A film whose cover can be drawn shows it, and its own file is not checked. A readable
  // recording without a cover leaves only its name.
  const picture = hasCover ? photo(cover) : (await isReadable(address)) ? '' : photo(address)
  return picture + centred(escapeHtml(fileLabel(file)))
}

const unfetchedHtml = ({ linkedAccountId, name }: FileToDownloadV1) =>
  photo(mediaAddress({ table: 'mediaFilesV1', linkedAccountId, name, incoming: false }))

async function mediaSection(files: MediaFile[], unfetched: FileToDownloadV1[]): Promise<string> {
  const paragraphs: string[] = []
  for (const file of files) paragraphs.push(await mediaHtml(file))
  paragraphs.push(...unfetched.map(unfetchedHtml))
  return paragraphs.length > 0 ? `${paragraphs.join('')}<p></p>` : ''
}

function withoutLinkTargets(html: string): string {
  const template = document.createElement('template')
  template.innerHTML = html
  // The list from `querySelectorAll` is static, so replacing links during the loop skips none.
  // Their children take their place, which keeps the linked words.
  for (const link of template.content.querySelectorAll('a')) link.replaceWith(...link.childNodes)
  return template.innerHTML
}

async function pageOf(
  details: DetailedEntry,
  unfetched: UnfetchedMedia,
  temperatureUnit: string,
): Promise<PreviewPage> {
  const { entry, media } = details
  const { text, type } = entry
  const awaited = unfetched(String(entryIdOf(entry)), media.map(storedMedia))
  const head = entryHeader(details, temperatureUnit) + (await mediaSection(media, awaited))
  // The frame reads Markdown as the viewer does, which shows the same frame.
  return type === 'html'
    ? { head, type, text: withoutLinkTargets(sanitizeHtml(text ?? '')) }
    : { head, type: 'md', text: text ?? '' }
}

/** Each entry on a page of its own. The window answers meanwhile. */
export async function exportPages(
  entries: DetailedEntry[],
  unfetched: UnfetchedMedia,
  temperatureUnit: string,
): Promise<PreviewPage[]> {
  const pages: PreviewPage[] = []
  let resumed = performance.now()
  for (const details of entries) {
    pages.push(await pageOf(details, unfetched, temperatureUnit))
    // With entries of 20 ms each, the third brings the stretch to 60 ms and causes a pause. The
    // timer matters: promises that are already settled would not let the window handle its events.
    if (performance.now() - resumed < LONGEST_STRETCH_MS) continue
    await promiseTimeout(0)
    resumed = performance.now()
  }
  return pages
}
