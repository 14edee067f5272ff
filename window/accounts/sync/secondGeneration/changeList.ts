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

interface Reader<Item> {
  /** Reads the whole list, and leaves the saved position alone. */
  fromStart?: boolean
  /** Runs before the page's transaction. */
  prepare?(item: Item): Promise<Item>
  /**
   * Deals with the plain cases of a page together, and gives the rest. A request to the database
   * that waits for the one before it costs ten times as much.
   */
  applyInBulk?(items: Item[]): Promise<Item[]>
  /** Rejects an item that cannot be what it says. It changes nothing. */
  check?(item: Item): Promise<true>
  apply(item: Item, afterCommit: AfterCommit): Promise<void>
}

/** Whoever opens an entry meanwhile waits until so many are stored. */
export const STORED_AT_ONCE = 25

/** Pages in a row that name nothing new. The other journals wait for the end of this one's lists. */
const MOST_IDLE_PAGES = 20

/**
 * Takes a change list over to its end. A page's token is stored once all of the page is. After an item
 * that cannot be read the rest is still taken, but the token stays, so the item comes again.
 */
export async function followChanges<List extends keyof Changes>(
  { run, client }: Connection,
  list: List,
  { fromStart, prepare, applyInBulk, check, apply }: Reader<Changes[List]>,
): Promise<void> {
  const field = TOKEN_FIELDS[list]
  let pageToken = (!fromStart && (await run.savedState())[field]) || ''
  let isComplete = true
  const named = new Set<string>()
  let idlePages = 0
  while (await run.isWanted()) {
    const page = await client.changes(list, pageToken)
    const isNew = page.pageToken !== pageToken
    const { size } = named
    for (const { id } of page.items) named.add(id)
    idlePages = named.size > size ? 0 : idlePages + 1
    if (page.hasMore && (!isNew || idlePages > MOST_IDLE_PAGES)) {
      throw new Error('The change list does not advance')
    }
    pageToken = page.pageToken
    run.count(0, page.items.length)

    const prepared: (Changes[List] | undefined)[] = await Promise.all(
      page.items.map((item) =>
        prepare ? run.step(StatusCode.READ_ENTRY, () => prepare(item)) : item,
      ),
    )
    const items = prepared.filter((item) => item !== undefined)
    isComplete &&= items.length === prepared.length
    for (let from = 0; from < items.length; from += STORED_AT_ONCE) {
      const some = items.slice(from, from + STORED_AT_ONCE)
      await run.transaction(async (afterCommit) => {
        const rest = applyInBulk ? await applyInBulk(some) : some
        for (const item of rest) {
          const isSound = !check || (await run.step(StatusCode.READ_ENTRY, () => check(item)))
          if (isSound) await apply(item, afterCommit)
          else isComplete = false
        }
      })
    }
    if (isComplete && isNew && !fromStart) await run.saveState({ [field]: pageToken })
    run.count(page.items.length, 0)
    if (!page.hasMore) return
  }
  run.signal.throwIfAborted()
}
