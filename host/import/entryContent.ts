import type { ImportEntryContent } from '@shared/channels/import'
import { isEntryDate } from '@shared/journal/dates'
import { escapeHtml } from '@shared/html/escapeHtml'
import { z } from 'zod'
import type { EntryDraft } from './entryDraft'

type Essentials = Pick<ImportEntryContent, 'text' | 'type' | 'entryDate'>

/**
 * Where a source names no zone, its dates are meant by the reader's clocks. An entry without one
 * would be shown in UTC, and so on another day.
 */
export const ownZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

/** Fills in what a source does not carry. Refuses an entry that has no valid date. */
export function entryContent(fields: Essentials & Partial<ImportEntryContent>): ImportEntryContent {
  if (!isEntryDate(fields.entryDate)) throw new Error('The entry has no valid date')
  return {
    timezone: ownZone(),
    address: '',
    location: null,
    activity: 0,
    sentiment: 0,
    music: null,
    weather: null,
    tags: [],
    favourite: false,
    ...fields,
  }
}

export function titleHeading(title: string): string {
  return title ? `<h1>${escapeHtml(title)}</h1>` : ''
}

/** Absent and null give the fallback; a value of the wrong kind is a fault. */
export function orElse<Schema extends z.ZodType, Fallback>(schema: Schema, fallback: Fallback) {
  return schema.nullish().transform((value) => value ?? fallback)
}

/** A field of the wrong kind is reported, and costs only itself and not the entry's words. */
export function parseEntry<Schema extends z.ZodType>(
  schema: Schema,
  json: unknown,
  draft: EntryDraft,
): z.output<Schema> {
  const { success, data, error } = schema.safeParse(json)
  if (success) return data
  const faulty = new Set(error.issues.map(({ path }) => path[0]))
  const sound = Object.entries(Object(json)).filter(([name]) => !faulty.has(name))
  const entry = schema.parse(Object.fromEntries(sound))
  draft.reportMissing('Parts')
  return entry
}

/** The fields that the sources have in common. */
export const field = {
  text: orElse(z.string(), ''),
  zone: orElse(z.string(), null),
  code: orElse(z.number(), 0),
  measure: orElse(z.number(), null),
  flag: z.unknown().optional().transform(Boolean),
  tags: orElse(
    z.array(z.string().trim()).transform((tags) => tags.filter(Boolean)),
    [] as string[],
  ),
  date: z.union([z.string(), z.number()]).transform((value) => new Date(value)),
}

/** The first generation marks an absent coordinate with the largest double. */
export function locationOf(lat: number | null = null, lng: number | null = null) {
  return lat !== null && lng !== null && lat <= 90 && lng <= 180 ? { lat, lng } : null
}
