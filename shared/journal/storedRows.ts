// Rows can hold what servers and other programs once sent, unchecked. They are read by the types on
// which every view relies.
import { boundedLine } from './boundedLine'
import type { EntryV1, EntryV2, MediaFileV2, TagWordV1, TagWordV2 } from './records'

/**
 * `reader` calls `mend` only for a value that `fits` refused. `line` also passes strings that are
 * merely too long through `text.mend`, which therefore has to give strings back unchanged.
 */
interface FieldType {
  fits(value: unknown): boolean
  mend(value: unknown): unknown
}

const text: FieldType = {
  fits: (value) => typeof value === 'string',
  mend: (value) => (['string', 'number'].includes(typeof value) ? String(value) : ''),
}
/** Text that is drawn in one piece. */
const line: FieldType = {
  // A line fits when bounding changes nothing, so overlong text counts as unfit even though its
  // type is right.
  fits: (value) => typeof value === 'string' && boundedLine(value) === value,
  mend: (value) => boundedLine(text.mend(value) as string),
}
const number: FieldType = {
  fits: (value) => typeof value === 'number',
  mend(value) {
    // The trim check matters because `Number('')` and `Number(' ')` are 0, which would turn a
    // blank into a real coordinate or temperature.
    const read = typeof value === 'string' && value.trim() ? Number(value) : Number.NaN
    // Text such as '1e999' reads as Infinity and becomes null, like text that is no number.
    return Number.isFinite(read) ? read : null
  },
}
/**
 * Null and undefined stay as they are. Other unfit values are mended as the inner type does it, so
 * an object in an optional line becomes '' and not null.
 */
const optional = ({ fits, mend }: FieldType): FieldType => ({
  fits: (value) => value == null || fits(value),
  mend,
})

/** Nearly all rows are sound, and are given as they are. */
function reader<Row extends object>(types: { [Name in keyof Row]?: FieldType }) {
  const fields = Object.entries<FieldType>(types as Record<string, FieldType>)
  return (row: Row | undefined): Row | undefined => {
    const valueOf = (name: string) => (row as Record<string, unknown>)[name]
    // The check for a missing row must come first, since `valueOf` reads from the row.
    if (!row || fields.every(([name, { fits }]) => fits(valueOf(name)))) return row
    const unfit = fields.filter(([name, { fits }]) => !fits(valueOf(name)))
    const mended = unfit.map(([name, { mend }]) => [name, mend(valueOf(name))])
    // The mended values go into a copy, and the row passed in stays untouched. A required field
    // that was absent is added here, for example `previewText` as ''.
    return { ...row, ...Object.fromEntries(mended) }
  }
}

/**
 * Fields named in neither this list nor the reader's own are passed on unchecked.
 */
const entryFields = {
  previewText: text,
  type: line,
  timezone: line,
  address: line,
  musicArtist: optional(line),
  musicTitle: optional(line),
  weatherIcon: optional(line),
  weatherPlace: optional(line),
  weatherId: optional(number),
  weatherDegreeC: optional(number),
  sentiment: optional(number),
  lat: optional(number),
}

export const readEntryV1 = reader<EntryV1>({
  ...entryFields,
  text,
  weatherDesc: optional(line),
  lon: optional(number),
  mood: optional(number),
})

/**
 * Unlike in V1, `text` may be absent here: null stays null, where `readEntryV1` would give ''.
 */
export const readEntryV2 = reader<EntryV2>({
  ...entryFields,
  text: optional(text),
  weatherDescription: optional(line),
  lng: optional(number),
  activity: optional(number),
})

export const readTagV1 = reader<TagWordV1>({ titleLower: line })
export const readTagV2 = reader<TagWordV2>({ title: line })
export const readMediaFile = reader<MediaFileV2>({ fileName: line, mimeType: line, ext: line })
