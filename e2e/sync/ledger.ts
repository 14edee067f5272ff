import type { ServerEntry, ServerPhoto } from './journal'

/** Every text is "<entry>:<save>", so that both can be followed wherever they go. */
export const keyOf = (text: string | null) => text?.split(':')[0] ?? ''

/** The values of an entry that only replace each other, each written so that it tells who set it. */
export type Details = Record<string, string>

export interface JudgedEntry extends ServerEntry {
  /** The same on every device; the sync gives a further entry another. */
  id: string
  details: Details
}

interface Things {
  photos?: string[]
  tags?: string[]
}

const EVERYWHERE = 'every entry'

/**
 * What users wrote, attached and set, and what they replaced or removed while they saw it. The rest
 * must be there in the end, and nothing else may be.
 */
export class Ledger {
  /** The entry of each text, photo and tag that nobody who saw it has removed. */
  private readonly kept = new Map<string, string>()
  private readonly parents = new Map<string, string | undefined>()
  private readonly things = new Map<string, Things>()
  /** For each detail of an entry, the values that nobody who saw them has replaced. */
  private readonly live = new Map<string, Set<string>>()
  private readonly types = new Map<string, string>()
  /** The later name of a tag, by the one that some device may still show. */
  private readonly renamed = new Map<string, string>()
  private readonly removedTags = new Set<string>()
  private readonly deleted = new Set<string>()
  private readonly excused = new Set<string>()
  private readonly copied = new Set<string>()
  private readonly returning = new Set<string>()
  private readonly unsettled = new Set<string>()

  save(text: string, parent: string | undefined, type = ''): void {
    this.types.set(text, type)
    this.parents.set(text, parent)
    if (parent) this.kept.delete(parent)
    this.kept.set(text, keyOf(text))
  }

  add(text: string, things: Things): void {
    const { photos = [], tags = [] } = this.things.get(text) ?? {}
    const added = { photos: things.photos ?? [], tags: things.tags ?? [] }
    for (const thing of [...added.photos, ...added.tags]) this.kept.set(thing, keyOf(text))
    const all = { photos: [...photos, ...added.photos], tags: [...tags, ...added.tags] }
    this.things.set(text, all)
  }

  /** `seen` is what the user replaced. */
  set(id: string, detail: string, value: string, seen: string): void {
    const place = `${id} ${detail}`
    const values = this.live.get(place) ?? new Set()
    values.delete(seen)
    this.live.set(place, values.add(value))
  }

  /** For a value that cannot be told from earlier ones, as that of a star. */
  setOnly(id: string, detail: string, value: string): void {
    this.live.set(`${id} ${detail}`, new Set([value]))
  }

  remove(things: readonly string[]): void {
    for (const thing of things) {
      let name: string | undefined = thing
      for (; name; name = this.renamed.get(name)) this.kept.delete(name)
    }
  }

  /** A further entry of the same text keeps its own. */
  removeTags(id: string, tags: readonly string[]): void {
    this.remove(tags)
    for (const tag of tags) this.removedTags.add(`${id} ${tag}`)
  }

  /** Renames the tag for everybody, or deletes it. */
  manageTag(tag: string, name: string | undefined): void {
    const key = this.kept.get(tag)
    this.removeTags(EVERYWHERE, [tag])
    if (key && name) this.kept.set(name, key)
    if (name) this.renamed.set(tag, name)
  }

  delete(text: string): void {
    this.kept.delete(text)
    this.deleted.add(text)
  }

  /** The text, and those that it replaced. */
  lineOf(text: string): string[] {
    const parent = this.parents.get(text)
    return [text, ...(parent ? this.lineOf(parent) : [])]
  }

  /** What was first saved with these texts. */
  addedWith(kind: keyof Things, texts: readonly string[]): string[] {
    return texts.flatMap((text) => this.things.get(text)?.[kind] ?? [])
  }

  /** The text may outlive its entry's deletion: somebody had not heard of that. */
  excuse(text: string): void {
    this.excused.add(text)
  }

  /** The text was deleted by someone whom nobody contradicts. */
  withdrawExcuse(text: string): void {
    this.excused.delete(text)
  }

  /** The text may take the place of a later one, which nobody could know to be there. */
  allowReturn(text: string): void {
    this.returning.add(text)
  }

  /** A text of this entry may get an entry of its own, which outlives what becomes of the first. */
  allowCopies(text: string): void {
    this.copied.add(keyOf(text))
  }

  mayHaveCopies(text: string): boolean {
    return this.copied.has(keyOf(text))
  }

  /** The details of this entry can be those of any device. */
  unsettle(id: string): void {
    this.unsettled.add(id)
  }

  /** Which of these photos their entries should list. One that was removed can come back unlisted. */
  missedInLists(unlisted: readonly ServerPhoto[]): ServerPhoto[] {
    return unlisted.filter(({ id, photo }) => this.kept.has(photo) && !this.unsettled.has(id))
  }

  private mayBeThere(text: string): boolean {
    if (this.kept.has(text) || this.returning.has(text) || this.mayHaveCopies(text)) return true
    const wasDeleted = [...this.deleted].some((last) => this.lineOf(last).includes(text))
    return wasDeleted && this.excused.has(text)
  }

  /** What is wrong with the journal in the end. */
  judge(entries: readonly JudgedEntry[]): string[] {
    const findings: string[] = []
    const ofKey = (key: string) => entries.filter(({ text }) => keyOf(text) === key)
    for (const [thing, key] of this.kept) {
      const isThere = ofKey(key).some(({ text, tags, files }) =>
        [text, ...tags, ...files].includes(thing),
      )
      if (!isThere) findings.push(`${thing} of ${key} is lost`)
    }
    for (const { id, text, tags, files, details } of entries) {
      if (!this.mayBeThere(text)) findings.push(`${text} came back`)
      const inOrder = (photo: string, at: number) =>
        !files.slice(at).some((later) => later !== photo && this.isBefore(later, photo))
      if (!files.every(inOrder)) findings.push(`the photos of ${text} are in disorder: ${files}`)
      const type = this.types.get(text)
      if (details.type !== type) findings.push(`${text} is ${details.type}, not ${type}`)
      if (this.unsettled.has(id) || this.mayHaveCopies(text)) continue
      // A further entry is as its device had it, and nobody has set anything in it since.
      if (!this.live.has(`${id} star`)) continue
      const returned = tags.filter((tag) =>
        [id, EVERYWHERE].some((place) => this.removedTags.has(`${place} ${tag}`)),
      )
      if (returned.length > 0) findings.push(`${returned} came back to ${text}`)
      for (const [detail, value] of Object.entries(details)) {
        const values = this.live.get(`${id} ${detail}`)
        if (!values || values.has(value)) continue
        findings.push(`the ${detail} of ${text} is ${value}, not ${[...values].join(' or ')}`)
      }
    }
    return findings
  }

  /** Photos are named after the save that added them and their place in it. */
  private isBefore(one: string, other: string): boolean {
    const [saveOfOne, place = ''] = one.split('-')
    const [saveOfOther, otherPlace = ''] = other.split('-')
    return saveOfOne === saveOfOther && place < otherPlace
  }
}
