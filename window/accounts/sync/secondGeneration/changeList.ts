import type { Changes } from '../../clients/wire'
import type { AfterCommit } from '../journalRun'
import { StatusCode } from '../statusCodes'
import type { Connection } from './connection'

const TOKEN_FIELDS = {
  entryChanges: 'pageToken',
  fileChanges: 'pageToken2',
  tagChanges: 'pageToken3',
  deletionChanges: 'pageToken4',
} as const

/** The open views read the journal again after each transaction, and a save waits for its end. */
const ITEMS_PER_TRANSACTION = 500

interface Reader<Item> {
  /** Runs before the transaction. */
  prepare?(item: Item): Promise<Item>
  /**
   * Deals with the plain cases together, and gives the rest. A request to the database
   * that waits for the one before it costs ten times as much.
   */
  applyInBulk?(items: Item[]): Promise<Item[]>
  apply(item: Item, afterCommit: AfterCommit): Promise<void>
}

/** Joins pages, but for the first: there is soon something to see. */
async function* batchesOf<List extends keyof Changes>(
  { run, client }: Connection,
  list: List,
  start: string,
) {
  let pageToken = start
  let items: Changes[List][] = []
  while (await run.isWanted()) {
    const page = await client.changes(list, pageToken)
    if (page.hasMore && page.pageToken === pageToken) {
      throw new Error('The change list does not advance')
    }
    run.count(0, page.items.length)
    items = items.concat(page.items)
    if (pageToken === start || !page.hasMore || items.length >= ITEMS_PER_TRANSACTION) {
      yield { items, pageToken: page.pageToken }
      items = []
    }
    if (!page.hasMore) return
    pageToken = page.pageToken
  }
  run.signal.throwIfAborted()
}

/**
 * Takes a change list over to its end. Pages and their token are stored in one transaction. After
 * an item that cannot be read the rest is still taken, but the token stays, so the item comes again.
 */
export async function followChanges<List extends keyof Changes>(
  connection: Connection,
  list: List,
  { prepare, applyInBulk, apply }: Reader<Changes[List]>,
): Promise<void> {
  const { run } = connection
  const field = TOKEN_FIELDS[list]
  const start = (await run.savedState())[field] ?? ''
  let isComplete = true
  for await (const { items, pageToken } of batchesOf(connection, list, start)) {
    const prepared: (Changes[List] | undefined)[] = await Promise.all(
      items.map((item) => (prepare ? run.step(StatusCode.READ_ENTRY, () => prepare(item)) : item)),
    )
    const readable = prepared.filter((item) => item !== undefined)
    isComplete &&= readable.length === items.length
    await run.transaction(async (afterCommit) => {
      const rest = applyInBulk ? await applyInBulk(readable) : readable
      for (const item of rest) await apply(item, afterCommit)
      if (isComplete && pageToken !== start) await run.saveState({ [field]: pageToken })
    })
    run.count(items.length, 0)
  }
}
