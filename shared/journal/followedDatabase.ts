import { Dexie, type DBCore, type DBCoreMutateRequest, type DBCoreTable } from 'dexie'
import { BEGUN_ANEW, EARLIER_RELEASE } from './copyRules.js'

export type RowKey = string | number

/** The rows that one write has touched. */
export interface Change {
  id: number
  table: string
  keys: RowKey[]
}

export const CHANGES = 'changes'

/** `DBCoreRangeType.Never`, which exists only in the types. */
const EMPTY_RANGE = 4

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

  constructor(name: string) {
    // A save is reported only once it is on disk.
    super(name, { chromeTransactionDurability: 'strict' })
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
      create: (storage) => {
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
    const { trans } = request
    let deleted: RowKey[] = []
    if (request.type === 'deleteRange' && (request.range.type as number) !== EMPTY_RANGE) {
      const query = { index: table.schema.primaryKey, range: request.range }
      void table.query({ trans, values: false, query }).then(({ result }) => (deleted = result))
    }
    return table.mutate(request).then((response) => {
      const touched = request.type === 'deleteRange' ? deleted : (response.results ?? [])
      const keys = touched.filter((key) => key !== undefined)
      if (keys.length > 0) {
        const values = [{ table: table.name, keys }]
        void this.storage.table(CHANGES).mutate({ type: 'add', trans, values })
      }
      return response
    })
  }
}
