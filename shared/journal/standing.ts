// How an entry stands with its server. A device may overwrite or delete only what it has seen, so a
// row that differs from the server's entry keeps in `seen` what its difference is based on.
import { mergeLists } from '../values'
import { SyncState } from './enums'
import { ABSENT_V1, LOCAL_JOURNAL_ID } from './generation'
import type { EntryContent, EntryV1, EntryV2, TrashV1, TrashV2 } from './records'

type Row = EntryV1 | EntryV2

/** `by` tells whether a group was changed, and `along` are the fields that follow from it. */
interface Group {
  by: string[]
  along?: string[]
}

const TEXT: Group = { by: ['text'], along: ['previewText', 'type'] }
const GROUPS: Group[] = [
  TEXT,
  {
    by: ['dateOfJournal', 'timezone'],
    along: ['yearToken', 'monthToken', 'dayToken', 'hourToken', 'minuteToken'],
  },
  { by: ['address', 'lat', 'lng', 'lon'] },
  { by: ['musicArtist', 'musicTitle'] },
  {
    by: ['weatherId', 'weatherDegreeC'],
    along: ['weatherDesc', 'weatherDescription', 'weatherIcon', 'weatherPlace'],
  },
  ...['activity', 'mood', 'sentiment', 'favourite', 'label', 'folder'].map((by) => ({ by: [by] })),
]
const fieldsOf = ({ by, along = [] }: Group) => [...by, ...along]
const FIELDS = new Set(GROUPS.flatMap(fieldsOf))

export function contentOf(
  row: Pick<Row, 'dateModified'> & Pick<EntryV1, 'photos'>,
  tags: string[],
): EntryContent {
  const fields = Object.entries(row).filter(([field]) => FIELDS.has(field))
  const { dateModified, photos } = row
  return { fields: Object.fromEntries(fields), tags, dateModified, ...(photos && { photos }) }
}

/** Here a 0 and a -1 are values. */
const MEASURES = new Set(['lat', 'lng', 'lon', 'weatherDegreeC'])

/** The generations and the servers write an absent value in many ways. */
function comparable({ fields }: EntryContent, field: string): unknown {
  const value = fields[field]
  if (field === 'dateOfJournal') return new Date(value as string | number).getTime()
  if (MEASURES.has(field)) return value === ABSENT_V1 ? null : (value ?? null)
  return value === ABSENT_V1 || value === -1 ? null : value || null
}

function isSame({ by }: Group, one: EntryContent, other: EntryContent): boolean {
  return by.every((field) => comparable(one, field) === comparable(other, field))
}

/** One text for one content, whichever side wrote it. */
function canonical(content: EntryContent): string {
  const values = GROUPS.flatMap(({ by }) => by.map((field) => comparable(content, field)))
  return JSON.stringify([values, content.tags.toSorted()])
}

export const isSameContent = (one: EntryContent, other: EntryContent) =>
  canonical(one) === canonical(other)

function hash(text: string, start: number, prime: number): string {
  let value = start
  for (let at = 0; at < text.length; at++) value = Math.imul(value ^ text.charCodeAt(at), prime)
  return (value >>> 0).toString(36)
}

/** Tells the states of one entry apart, without keeping a text that the user has deleted. */
export function digestOf(content: EntryContent, entryId = ''): string {
  // The first generation's files carry the time of every change, also of one to the media.
  const time = typeof content.dateModified === 'number' ? content.dateModified : ''
  const text = entryId + time + canonical(content)
  return hash(text, 0x811c9dc5, 0x01000193) + hash(text, 0x9e3779b9, 0x85ebca6b)
}

/** Whether the server has the entry, or may have it. */
export function mayBeOnServer(row: Row): boolean {
  const id = 'jId' in row ? row.googleFId : row.externalId
  return Boolean(id || row.seen?.some(({ isDraft }) => !isDraft) || row.offered)
}

const isStateOf = (row: Row, known: EntryContent) =>
  known.dateModified === row.dateModified && isSameContent(known, contentOf(row, known.tags))

/** Whether the row is just as the server confirmed it or, before the first answer, as it was sent. */
export function isAsSent(row: Row): boolean {
  const [known, ...later] = row.seen ?? []
  if (!known) return 'sent' in row && row.sent?.dateModified === row.dateModified
  return later.length === 0 && isStateOf(row, known)
}

/** What the content of a row is based on, when nothing tells. */
const UNKNOWN: EntryContent = { fields: {}, tags: [], dateModified: 0 }

function seenOf(row: Row, tags: string[]): EntryContent[] {
  // What an earlier release left unsynced does not tell what it is based on.
  const isKnown = row.synced === SyncState.SYNCED || isAsSent(row)
  return row.seen ?? [isKnown ? contentOf(row, tags) : UNKNOWN]
}

const MAX_SEEN = 12

/** With a further state. The first is the common ground, and outlives the others. */
const withState = ([first, ...later]: EntryContent[], state: EntryContent) =>
  first ? [first, ...later.slice(2 - MAX_SEEN), state] : [state]

/** Also with what was never sent: a restored journal does not remember that it was. */
function seenUntilNow(row: Row, tags: string[]): EntryContent[] {
  const seen = seenOf(row, tags)
  const last = seen.at(-1)
  if (last && isStateOf(row, last)) return seen
  return withState(seen, { ...contentOf(row, tags), isDraft: true })
}

/** Whether the server's entry had the tag before it was changed here. */
export function isBasedOnTag({ seen: [first] = [] }: Row, title: string): boolean {
  const isServers = first && !first.uploadId && !first.isDraft
  return Boolean(isServers && first.tags.includes(title))
}

/** For a save or a star. `row` and `tags` are from before it. */
export function changedHere(row: Row, tags: string[]) {
  const isLocal = row.linkedAccountId === LOCAL_JOURNAL_ID
  return { synced: SyncState.NOT_SYNCED, seen: isLocal ? undefined : seenUntilNow(row, tags) }
}

/** For a row that nothing was changed in yet. */
export const NEW_HERE = { synced: SyncState.NOT_SYNCED, seen: [] as EntryContent[] }

/** For a row that turns out to be another entry than the server's. */
export const NEVER_SEEN = { synced: SyncState.NOT_SYNCED, seen: [UNKNOWN] }

/** For a row that is written without the one before it, of which only `base` is known. */
export const basedOn = (base: Parameters<typeof contentOf>[0], tags: readonly string[]) => ({
  synced: SyncState.NOT_SYNCED,
  seen: [{ ...contentOf(base, [...tags]), dateModified: 0 }],
})

/** Each change has a time of its own, by which also a journal that was restored knows its uploads. */
const uploadIdOf = ({ dateModified }: Pick<EntryContent, 'dateModified'>) =>
  new Date(dateModified).getTime().toString(36).slice(-8)

const idOfUpload = (content: EntryContent) => content.uploadId ?? uploadIdOf(content)

export const isUnanswered = ({ seen = [] }: Row) => seen.some(({ uploadId }) => uploadId)

/** The tags that the server's entry was sent with, if the last of its uploads is this device's. */
export const tagsAsSent = ({ seen = [] }: Row, uploadIds: readonly string[] = []) =>
  seen.findLast((content) => idOfUpload(content) === uploadIds.at(-1))?.tags

/**
 * Whether the server was restored from a backup and has lost the state that the row was last in step
 * with: it lists an earlier upload, but not the one that had led there.
 */
export function isSetBack({ lastUploadId = '' }: EntryV2, uploadIds: readonly string[] = []) {
  const known = lastUploadId.split(' ').at(-1)!
  const [earliest = known] = uploadIds
  return earliest < known && !uploadIds.some((id) => id.includes(known))
}

/** Under an id that also names the lost upload, others learn that nothing of it is missing any more. */
const bringingBack = ({ lastUploadId = '' }: EntryV2, content: EntryContent): EntryContent => ({
  ...content,
  uploadId: `${lastUploadId} ${uploadIdOf(content)}`,
})

/** Whether the server has the entry again only since a device has sent it after a restore. */
export const wasBroughtBack = (uploadIds: readonly string[] = []) =>
  uploadIds.some((id) => id.includes(' '))

/** For a row whose entry the server has lost altogether. */
export function lostByServer(row: EntryV2, tags: string[]) {
  const seen = [...seenUntilNow(row, tags), bringingBack(row, contentOf(row, tags))]
  return { synced: SyncState.NOT_SYNCED, seen, externalId: '', version: -1 }
}

/** For the start of an upload. Should its answer be lost, the id tells whether it arrived. */
export function sending(row: Row, tags: string[]) {
  const seen = seenOf(row, tags)
  const last = seen.at(-1)
  if (last?.uploadId && isStateOf(row, last)) return { seen, uploadId: last.uploadId }
  const uploadId = uploadIdOf(row)
  return { seen: withState(seen, { ...contentOf(row, tags), uploadId }), uploadId }
}

/** For a row that is no different from the server's entry. */
export const IN_STEP = {
  synced: SyncState.SYNCED,
  seen: undefined,
  sent: undefined,
  offered: undefined,
}

/** What a deletion of the row is based on. */
export function lastSeen(row: Row, tags: string[]) {
  return { version: row.version, seen: seenUntilNow(row, tags).map((content) => digestOf(content)) }
}

/** Whether the deleting device knew this version. */
export function knewVersion(deletion: TrashV1 | TrashV2, version: number): boolean {
  // Deletions that an earlier release left waiting do not tell what they are based on.
  return deletion.version === undefined || deletion.version === version
}

/** For a version that it did not know: it may be an upload of its own whose answer was lost. */
export function knewContent(deletion: TrashV1 | TrashV2, content: EntryContent): boolean {
  return Boolean(deletion.seen?.includes(digestOf(content)))
}

/** Which of the states that this device knows the server's entry goes back to. */
function baseOf(seen: EntryContent[], theirs: EntryContent, uploadIds: readonly string[]) {
  const arrived = seen.findLast((known) => uploadIds.includes(idOfUpload(known)))
  if (arrived) return arrived
  const others = seen.filter(({ uploadId }) => !uploadId)
  const isUnknown = others[0] && !('text' in others[0].fields)
  return (
    seen.find((known) => isSameContent(known, theirs)) ??
    (isUnknown ? undefined : [...others, ...seen].find((known) => isSame(TEXT, known, theirs))) ??
    // Later ones can be drafts, with just what the server lacks.
    seen[0]
  )
}

/**
 * Lays what was changed here over the server's entry, to which the uploads `uploadIds` have led.
 * Where both changed the text the server's stays, and `isConflict` says that this device's needs an
 * entry of its own.
 */
export function mergeWithServer(
  row: Row,
  tags: string[],
  theirs: EntryContent,
  uploadIds: readonly string[] = [],
) {
  const mine = contentOf(row, tags)
  // What was never changed nor sent here can only be what the server's entry goes back to.
  const base = baseOf(seenOf(row, tags), theirs, uploadIds) ?? mine
  const isOwn = (group: Group) => !isSame(group, base, mine)
  const keepsTheirText = !!theirs.fields.text && isOwn(TEXT) && !isSame(TEXT, base, theirs)
  const own = GROUPS.filter((group) => isOwn(group) && !(group === TEXT && keepsTheirText))
  const ownFields = own.flatMap(fieldsOf).filter((field) => field in mine.fields)
  const photos = theirs.photos && mergeLists(base.photos, mine.photos, theirs.photos)
  const merged: EntryContent = {
    fields: {
      ...theirs.fields,
      ...Object.fromEntries(ownFields.map((field) => [field, mine.fields[field]])),
    },
    tags: mergeLists(base.tags, mine.tags, theirs.tags),
    dateModified: mine.dateModified,
    ...(photos && { photos }),
  }
  const isChanged =
    !isSameContent(merged, theirs) || photos?.toSorted().join() !== theirs.photos?.toSorted().join()
  return {
    content: isChanged ? merged : theirs,
    isChanged,
    isConflict: keepsTheirText && !!mine.fields.text && !isSame(TEXT, mine, theirs),
  }
}

/**
 * The same for a server's entry that was set back. By its time, what is here either goes on from it, or
 * somebody has changed it since.
 */
export function mergeWithSetBack(row: EntryV2, tags: string[], theirs: EntryContent) {
  const [known = UNKNOWN] = seenOf(row, tags)
  const isOlder = new Date(theirs.dateModified) < new Date(known.dateModified)
  const merged = mergeWithServer({ ...row, seen: [isOlder ? theirs : UNKNOWN] }, tags, theirs)
  return { ...merged, seen: [theirs, bringingBack(row, merged.content)] }
}
