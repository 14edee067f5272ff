import type { CopiedRow, FollowedDatabase, RowKey } from '@shared/journal/followedDatabase'
import { createCodec } from '@shared/structuredText'
import { bridge } from '../host/bridge'
import { clearTables, putRows, skipIds, tableNames } from './storage'

/** Ids may have been given out that the copy never heard of. */
const UNKNOWN_IDS = 10_000

/** The sync worker leaves a journal alone while it is not linked. A half-filled one would mislead it. */
const LAST_TABLE = 'linkedAccounts'

const codec = createCodec()

/**
 * Makes the database what the copy holds. It has no number until the caller gives it one, so a
 * refill that is cut short begins anew.
 */
export async function refill(
  { storage, name: database }: FollowedDatabase,
  highestIds: Record<string, number>,
): Promise<void> {
  const known = tableNames(storage)
  const last: [RowKey, unknown][] = []
  await clearTables(storage)
  const read = (after?: [string, RowKey]): Promise<CopiedRow[]> =>
    bridge.invoke('renderer->main:readCopy', { database, after })
  for (let reading = read(); ;) {
    const rows = await reading
    const [table, key] = rows.at(-1) ?? []
    if (table === undefined || key === undefined) break
    // While the browser writes these.
    reading = read([table, key])
    for (const name of known) {
      const own = rows.flatMap(([table, key, text]): [RowKey, unknown][] =>
        table === name && text !== null ? [[key, codec.decode(text)]] : [],
      )
      if (name === LAST_TABLE) last.push(...own)
      else if (own.length > 0) await putRows(storage, name, own)
    }
  }
  for (const [name, id] of Object.entries(highestIds)) {
    if (known.includes(name)) await skipIds(storage, name, id + UNKNOWN_IDS)
  }
  if (last.length > 0) await putRows(storage, LAST_TABLE, last)
}
