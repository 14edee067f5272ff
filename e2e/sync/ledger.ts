import type { ServerEntry } from './journal'

/** Every text is "<entry>:<save>", so that both can be followed wherever they go. */
export const keyOf = (text: string | null) => text?.split(':')[0] ?? ''

/**
 * What users wrote, attached and starred, and what they replaced or removed while they saw it. The
 * rest must be there in the end, and nothing else may be.
 */
export class Ledger {
  /** The entry of each text, photo and tag that nobody who saw it has removed. */
  private readonly kept = new Map<string, string>()
  private readonly parents = new Map<string, string | undefined>()
  private readonly things = new Map<string, Things>()
  private readonly starred = new Set<string>()
  private readonly unstarred = new Set<string>()
  private readonly excused = new Set<string>()
  private readonly copied = new Set<string>()

  save(text: string, parent: string | undefined, { photos = [], tags = [] }: Things): void {
    const key = keyOf(text)
    this.parents.set(text, parent)
    if (parent) this.kept.delete(parent)
    for (const thing of [text, ...photos, ...tags]) this.kept.set(thing, key)
    this.things.set(text, { photos, tags })
  }

  remove(things: readonly string[]): void {
    for (const thing of things) this.kept.delete(thing)
  }

  star(text: string, favourite: boolean): void {
    const stars = favourite ? this.starred : this.unstarred
    stars.add(keyOf(text))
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

  /** The text may come back although it was replaced or deleted: somebody had not heard of that. */
  excuse(text: string): void {
    this.excused.add(text)
  }

  /** The text was deleted by someone whom nobody contradicts. */
  withdrawExcuse(text: string): void {
    this.excused.delete(text)
  }

  /** A text of this entry may get an entry of its own, which outlives what becomes of the first. */
  allowCopies(text: string): void {
    this.copied.add(keyOf(text))
  }

  mayHaveCopies(text: string): boolean {
    return this.copied.has(keyOf(text))
  }

  /** What is wrong with the journal in the end. */
  judge(entries: readonly ServerEntry[]): string[] {
    const findings: string[] = []
    const ofKey = (key: string) => entries.filter(({ text }) => keyOf(text) === key)
    for (const [thing, key] of this.kept) {
      const isThere = ofKey(key).some(({ text, tags, files }) =>
        [text, ...tags, ...files].includes(thing),
      )
      if (!isThere) findings.push(`${thing} of ${key} is lost`)
    }
    for (const { text, favourite } of entries) {
      const mayBeThere = this.kept.has(text) || this.excused.has(text) || this.mayHaveCopies(text)
      if (!mayBeThere) findings.push(`${text} came back`)
      if (favourite && !this.starred.has(keyOf(text))) findings.push(`${text} was never starred`)
    }
    for (const key of this.starred) {
      const isLost = !ofKey(key).some(({ favourite }) => favourite)
      if (isLost && !this.unstarred.has(key)) findings.push(`the star of ${key} is lost`)
    }
    return findings
  }
}

interface Things {
  photos?: string[]
  tags?: string[]
}
