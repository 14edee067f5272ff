import { Extension } from '@tiptap/core'

export type FrontMatter = Record<string, unknown>

export interface FrontMatterStore {
  get(): FrontMatter
  getBibIds(): string[]
  /**
   * The YAML that was last read. What the record does not change is written as it stands there.
   * Undefined in a document without front matter.
   */
  source(): string | undefined
  update(record: FrontMatter, source?: string): void
  updateBib(entries: unknown[]): void
}

declare module '@tiptap/core' {
  interface Storage {
    /** Only Markdown documents have one. */
    yamlStorage?: FrontMatterStore
  }
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

function hasId(entry: unknown): entry is Record<string, unknown> {
  return isRecord(entry) && (Boolean(entry.id) || entry.id === 0)
}

export function createFrontMatterStore(): FrontMatterStore {
  let frontMatter: FrontMatter = {}
  let lastSource: string | undefined
  return {
    get: () => frontMatter,
    getBibIds() {
      const entries: unknown[] = Array.isArray(frontMatter.bib) ? frontMatter.bib : []
      return entries.flatMap((entry) => (hasId(entry) && entry.type ? [String(entry.id)] : []))
    },
    source: () => lastSource,
    update(record, source) {
      frontMatter = record
      lastSource = source
    },
    updateBib(entries) {
      const bib = entries.map((entry) =>
        hasId(entry) ? { ...entry, id: String(entry.id) } : entry,
      )
      frontMatter = { ...frontMatter, bib }
    },
  }
}

/** The front matter lives beside the document, not in it. */
export const yamlStorage = Extension.create({
  name: 'yamlStorage',
  addStorage: createFrontMatterStore,
})
