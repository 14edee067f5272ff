import { truncateHtml } from '../text/truncateHtml'
import { truncateMarkdown } from '../text/truncateMarkdown'
import { entryDateTokens } from './dates'
import { SyncState } from './enums'
import type { EntryInput, EntryType } from './records'

/** In characters outside tags. */
export const PREVIEW_LENGTH = 256

export function previewOf(text: string, type: EntryType | undefined): string {
  return type === 'html'
    ? truncateHtml(text.trim(), PREVIEW_LENGTH)
    : truncateMarkdown(text, PREVIEW_LENGTH)
}

/** More than any preview that is made here. */
const LONGEST_PREVIEW = { html: 10_000, markdown: 1500 }

/** A preview from elsewhere can be of any length. It is all there is of a text that is yet to come. */
export function boundedPreview(preview: string, type: EntryType | undefined): string {
  const isLong = preview.length > LONGEST_PREVIEW[type === 'html' ? type : 'markdown']
  return isLong ? previewOf(preview, type) : preview
}

/** The fields that a save writes alike in both generations. */
export function savedFields(linkedAccountId: string, input: EntryInput) {
  const instant = input.entryDate.getTime()
  // Such a row would be missing from every index by date, and so from every view.
  if (Number.isNaN(instant)) throw new RangeError('The entry has no valid date')
  const text = input.text ?? ''
  return {
    linkedAccountId,
    text,
    previewText: previewOf(text, input.type),
    type: input.type ?? '',
    timezone: input.timezone ?? '',
    address: input.address ?? '',
    sentiment: input.sentiment || 0,
    musicArtist: input.music?.artist ?? '',
    musicTitle: input.music?.title ?? '',
    weatherId: input.weather?.id || -1,
    weatherIcon: input.weather?.icon ?? '',
    weatherPlace: input.weather?.place ?? '',
    synced: SyncState.NOT_SYNCED,
    ...entryDateTokens(instant, input.timezone),
  }
}
