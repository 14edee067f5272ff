import { CHANGES, type Change, type RowKey } from '@shared/journal/followedDatabase'
import type { DBCore, DBCoreKeyRange, DBCoreTable, DBCoreTransaction } from 'dexie'

/** Stands for a row that the browser knows of and cannot read. */
export const UNREADABLE = Symbol('unreadable')

// The names of these numbers exist only in Dexie's types.
const EVERYTHING: DBCoreKeyRange = { type: 3, lower: undefined, upper: undefined }
const upTo = (id: number): DBCoreKeyRange => ({ type: 2, lower: undefined, upper: id })
const above = (id: number): DBCoreKeyRange => ({ ...upTo(Infinity), lower: id, lowerOpen: true })

export const tableNames = (storage: DBCore): string[] =>
  storage.schema.tables.map(({ name }) => name)

export async function keysIn(storage: DBCore, name: string): Promise<RowKey[]> {
  const table = storage.table(name)
  const query = { index: table.schema.primaryKey, range: EVERYTHING }
  const trans = storage.transaction([name], 'readonly')
  return (await table.query({ trans, values: false, query })).result
}

/** Rejects once the transaction has ended. */
async function requireOpen(table: DBCoreTable, trans: DBCoreTransaction): Promise<void> {
  const query = { index: table.schema.primaryKey, range: EVERYTHING }
  await table.query({ trans, values: false, limit: 1, query })
}

/** Undefined where there is no row. */
export async function readRows(
  table: DBCoreTable,
  trans: DBCoreTransaction,
  keys: RowKey[],
): Promise<Map<RowKey, unknown>> {
  const rows = await table
    .getMany({ trans, keys })
    .catch(() => Promise.all(keys.map((key) => table.get({ trans, key }).catch(() => UNREADABLE))))
  // When the browser has closed the database, as on a full disk, that says nothing of the rows.
  if (rows.includes(UNREADABLE)) await requireOpen(table, trans)
  return new Map(keys.map((key, index) => [key, rows[index]]))
}

/** Those of which the browser says that they are lost, not only that they cannot be read now. */
export async function keysGone(storage: DBCore, name: string, keys: RowKey[]): Promise<RowKey[]> {
  const table = storage.table(name)
  const trans = storage.transaction([name], 'readonly')
  const isGone = (error: unknown) => error instanceof Error && error.name === 'NotReadableError'
  const gone = await Promise.all(
    keys.map((key) => table.get({ trans, key }).then(() => false, isGone)),
  )
  return keys.filter((_, index) => gone[index])
}

/** Unless told, the browser would report a write before it is on the disk. */
const writing = (storage: DBCore, names: string[]) =>
  storage.transaction(names, 'readwrite', { durability: 'strict' })

export async function putRows(
  storage: DBCore,
  name: string,
  rows: [key: RowKey, value: unknown][],
): Promise<void> {
  const table = storage.table(name)
  const trans = writing(storage, [name])
  const keys = table.schema.primaryKey.outbound ? rows.map(([key]) => key) : undefined
  const values = rows.map(([, value]) => value)
  const { numFailures, failures } = await table.mutate({ type: 'put', trans, values, keys })
  if (numFailures > 0) throw Object.values(failures)[0]
}

export async function clearTables(storage: DBCore): Promise<void> {
  const names = tableNames(storage)
  const trans = writing(storage, names)
  await Promise.all(
    names.map((name) =>
      storage.table(name).mutate({ type: 'deleteRange', trans, range: EVERYTHING }),
    ),
  )
}

/** Sees to it that no id up to this one is ever given out. */
export async function skipIds(storage: DBCore, name: string, id: number): Promise<void> {
  const table = storage.table(name)
  const { autoIncrement, outbound, keyPath } = table.schema.primaryKey
  if (!autoIncrement) return
  const trans = writing(storage, [name])
  const row = outbound ? { values: [{}], keys: [id] } : { values: [{ [String(keyPath)]: id }] }
  await Promise.all([
    table.mutate({ type: 'put', trans, ...row }),
    table.mutate({ type: 'delete', trans, keys: [id] }),
  ])
}

/** Zero when nothing was ever written. */
export async function lastChange(storage: DBCore): Promise<number> {
  return ((await keysIn(storage, CHANGES)).at(-1) as number) ?? 0
}

export async function changesAfter(
  storage: DBCore,
  trans: DBCoreTransaction,
  id: number,
): Promise<Change[]> {
  const table = storage.table(CHANGES)
  const query = { index: table.schema.primaryKey, range: above(id) }
  return (await table.query({ trans, values: true, query })).result
}

/** Forgets the changes that have been copied, and numbers the next ones from `start`. */
export async function beginRun(storage: DBCore, start: number, copied: number): Promise<void> {
  const table = storage.table(CHANGES)
  const trans = writing(storage, [CHANGES])
  const noteOfNothing = (id: number): Change => ({ id, table: '', keys: [] })
  // The browser passes all that is deleted on its way to the next row, also when it looks for one in the
  // tables that lie before this. So a row stays in front.
  const values = [noteOfNothing(-1), noteOfNothing(start)]
  await Promise.all([
    table.mutate({ type: 'deleteRange', trans, range: upTo(copied) }),
    table.mutate({ type: 'put', trans, values }),
  ])
}
