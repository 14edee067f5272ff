import {
  Dexie,
  type DBCore,
  type DBCoreMutateRequest,
  type DBCoreTable,
  type DBCoreTransaction,
} from 'dexie'
import { createCodec } from '../structuredText'
import { BEGUN_ANEW, EARLIER_RELEASE } from './copyRules.js'

export type RowKey = string | number

/** A row as text; null once it is deleted. */
export type CopiedRow = [table: string, key: RowKey, text: string | null]

/** The rows that one write has touched. */
export interface Change {
  id: number
  table: string
  keys: RowKey[]
}

/** A change that the browser has reported as saved, with its rows as it left them. */
export interface SavedChange {
  id: number
  rows: CopiedRow[]
}

export const CHANGES = 'changes'

/** `DBCoreRangeType.Never`, which exists only in the types. */
const EMPTY_RANGE = 4

/**
 * Dexie tells each live query the keys that a write has touched in every index, and the query keeps them
 * until it runs again: all texts of a journal that is moved or synced. None reads by these.
 */
const UNOBSERVED_INDEXES = ['text', 'previewText']

const codec = createCodec()

/** What Dexie's type leaves out of the browser's transaction. */
type BrowserTransaction = DBCoreTransaction & {
  addEventListener(type: 'complete', listener: () => void): void
}

/**
 * A database of which the host keeps a copy. Each write notes in the same transaction which rows it
 * touches, so no change can escape the copy, whatever ends meanwhile. The last note's id is the
 * database's number: of two states, the one with the higher number is the newer.
 */
export class FollowedDatabase extends Dexie {
  /** Lies below Dexie's hooks, caches and events, and notes nothing. */
  declare storage: DBCore

  /** Called with the rows among which the browser has just failed to read one. */
  onUnreadable: (table: string, keys: RowKey[]) => void = () => {}

  /** Called once the browser has reported a change as saved, which it may lose all the same. */
  onSaved: (change: SavedChange) => void = () => {}

  constructor(name: string) {
    // A save is reported only once it is on disk. Dexie's cache would keep for good what a live query reads
    // after it was given up, and with it the closed pages and editors that had asked.
    super(name, { chromeTransactionDurability: 'strict', cache: 'disabled' })
    this.version(2)
      .stores({ [CHANGES]: '++id' })
      .upgrade(async (transaction) => {
        const tables = this.tables.map(({ name }) => transaction.table(name))
        const counts = await Promise.all(tables.map((table) => table.count()))
        const id = counts.some((count) => count > 0) ? EARLIER_RELEASE : BEGUN_ANEW
        await transaction.table(CHANGES).add({ id, table: '', keys: [] })
      })
    this.use({
      stack: 'dbcore',
      name: CHANGES,
      // The lowest of all: Dexie's own begin at -1.
      level: -2,
      create: (core) => {
        const storage: DBCore = { ...core, table: (name) => legible(core.table(name)) }
        this.storage = storage
        return {
          ...storage,
          transaction: (tables, mode, options) =>
            storage.transaction(
              mode === 'readwrite' ? [...new Set([...tables, CHANGES])] : tables,
              mode,
              options,
            ),
          table: (name) =>
            name === CHANGES ? storage.table(name) : this.followed(storage.table(name)),
        }
      },
    })
  }

  private followed(table: DBCoreTable): DBCoreTable {
    return {
      ...table,
      mutate: (request) => this.noteChange(table, request),
      get: (request) => this.watched(table.get(request), table, async () => [request.key]),
      getMany: (request) => this.watched(table.getMany(request), table, async () => request.keys),
      query: (request) =>
        this.watched(table.query(request), table, async () => {
          const trans = this.storage.transaction([table.name], 'readonly')
          return (await table.query({ ...request, trans, values: false })).result
        }),
    }
  }

  private watched<T>(
    reading: Promise<T>,
    { name }: DBCoreTable,
    keys: () => Promise<RowKey[]>,
  ): Promise<T> {
    reading.catch(async () => this.onUnreadable(name, await keys())).catch(() => {})
    return reading
  }

  private noteChange(table: DBCoreTable, request: DBCoreMutateRequest) {
    const { trans, mutatedParts = {} } = request
    for (const index of UNOBSERVED_INDEXES) {
      delete mutatedParts[`idb://${this.name}/${table.name}/${index}`]
    }
    let deleted: RowKey[] = []
    if (request.type === 'deleteRange' && (request.range.type as number) !== EMPTY_RANGE) {
      const query = { index: table.schema.primaryKey, range: request.range }
      void table.query({ trans, values: false, query }).then(({ result }) => (deleted = result))
    }
    return table.mutate(request).then((response) => {
      const touched = request.type === 'deleteRange' ? deleted : (response.results ?? [])
      const rows = touched.flatMap((key, index): CopiedRow[] =>
        key === undefined ? [] : [[table.name, key, textOf(table, request, key, index)]],
      )
      if (rows.length > 0) {
        const values = [{ table: table.name, keys: rows.map(([, key]) => key) }]
        void this.storage
          .table(CHANGES)
          .mutate({ type: 'add', trans, values })
          .then(({ lastResult: id }) => {
            const onSaved = () => this.onSaved({ id, rows })
            ;(trans as BrowserTransaction).addEventListener('complete', onSaved)
          })
      }
      return response
    })
  }
}

/** The browser gives null for a row whose bytes make no sense, and fails only if they are missing. */
function legible(table: DBCoreTable): DBCoreTable {
  const check = <T>(answer: T, rows: unknown[]): T => {
    if (!rows.includes(null)) return answer
    throw Object.assign(new Error('A row is damaged'), { name: 'NotReadableError' })
  }
  return {
    ...table,
    get: (request) => table.get(request).then((row: unknown) => check(row, [row])),
    getMany: (request) => table.getMany(request).then((rows) => check(rows, rows)),
    query: (request) => table.query(request).then((answer) => check(answer, answer.result)),
  }
}

/** The stored form of a row that has just been written; null if it was deleted. */
function textOf(
  { schema }: DBCoreTable,
  request: DBCoreMutateRequest,
  key: RowKey,
  index: number,
): string | null {
  if (request.type !== 'add' && request.type !== 'put') return null
  const { outbound, keyPath } = schema.primaryKey
  const row: object = request.values[index]
  // The browser gives a new row its number only in what it stores.
  return codec.encode(outbound ? row : { ...row, [String(keyPath)]: key })
}
