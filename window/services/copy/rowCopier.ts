import type { OpenedCopy, RestoredJournal } from '@shared/channels/journal'
import {
  BEGUN_ANEW,
  CHANGES_PER_RUN,
  EARLIER_RELEASE,
  textDigest,
} from '@shared/journal/copyRules.js'
import {
  CHANGES,
  type Change,
  type CopiedRow,
  type FollowedDatabase,
  type RowKey,
  type SavedChange,
} from '@shared/journal/followedDatabase'
import { createCodec } from '@shared/structuredText'
import { promiseTimeout } from '@vueuse/core'
import { Dexie, RangeSet } from 'dexie'
import { bridge } from '../host/bridge'
import { refill } from './refill'
import {
  beginRun,
  changesAfter,
  keysGone,
  keysIn,
  lastChange,
  readRows,
  tableNames,
  UNREADABLE,
} from './storage'

type Touched = Map<string, Set<RowKey>>

/** So few, and fewer if that takes longer, that comparing them never holds up someone who types. */
const COMPARED_AT_ONCE = 50
const UNNOTICED_MS = 30
const FIRST_WAIT_MS = 1000
/** Of the failed attempts to open a database. */
const TOLD_EVERY = 5
const LONGEST_WAIT_MS = 5 * 60_000

const codec = createCodec()

const idle = () => new Promise((resolve) => requestIdleCallback(resolve, { timeout: 1000 }))

/** Runs every live query again, also those that have failed. */
function refreshViews(): void {
  Dexie.on.storagemutated.fire({ all: new RangeSet(-Infinity, [[]]) })
}

interface CopierEvents {
  /** The database is being filled again, and opens once it is. */
  onLost(journal: RestoredJournal): void
  /** Neither side has some rows any more, which were written after this date. */
  onRowsLost(date: number): void
  /**
   * The host takes no copy, not even when it is asked again, which is told once until it does. Or the browser
   * opens no database, which is told for as long as that lasts: no list shows anything.
   */
  onFailed(error: unknown): void
}

/**
 * Keeps the host's copy of one database in step, and fills the database from it when the browser
 * has lost something.
 */
export class RowCopier {
  /** Whether the notes lead from the copy to the database. */
  isWhole = false
  private run = 0
  /** The last change in the copy. */
  private copied = 0
  /** When the change came that was the last in the copy as the database was opened. */
  private date = 0
  /** The changes after that one. The browser may lose them with the database. */
  private uncopied: SavedChange[] = []
  private isFollowing = false
  private isRecovering = false
  private isReopening = false
  private last: Promise<void> = Promise.resolve()
  private lastRepair: Promise<void> = Promise.resolve()

  constructor(
    private readonly db: FollowedDatabase,
    private readonly events: CopierEvents,
  ) {
    // Nothing can use the database before this is through, whenever it is opened.
    const open = async () => {
      await this.open()
      // Dexie would take it for open all the same, and hang the window once it is opened again.
      if (!db.isOpen()) throw new Dexie.DatabaseClosedError('The browser has closed it meanwhile')
    }
    db.on('ready', open, true)
    db.onSaved = (change) => {
      // The sync worker's word can come after the copy, which may have a later state by then.
      if (change.id > this.copied) this.uncopied.push(change)
    }
    // Outside the transaction of whoever has read the row.
    db.onUnreadable = (table, keys) =>
      void setTimeout(() => void this.repair(table, keys).catch(console.warn))
    // The event also tells of the sync worker's writes.
    Dexie.on('storagemutated', (parts) => {
      if (Object.keys(parts).some((part) => part.startsWith(`idb://${db.name}/`))) this.follow()
    })
  }

  private async open(): Promise<void> {
    const { storage, name: database } = this.db
    this.db.backendDB().addEventListener('close', () => {
      // Nothing may ask for the database again before the window ends.
      this.follow()
      void this.reopen()
    })
    let number = await lastChange(storage)
    await this.inTurn(() => this.sendLost(number))
    if (number === 0 && (await this.wasNeverCopied())) number = EARLIER_RELEASE
    if (number === EARLIER_RELEASE && (await this.holdsNothingCopied())) {
      number = BEGUN_ANEW
      // Kept, because a refill that is cut short leaves rows of the copy.
      await beginRun(storage, number, EARLIER_RELEASE)
    }
    const opened = await bridge.invoke('renderer->main:openCopy', { database, number })
    this.run = opened?.run ?? 0
    if (!opened) return
    this.copied = opened.copied
    this.date = opened.date
    this.isWhole = opened.isWhole
    if (opened.lost && number === BEGUN_ANEW) await this.copy(await this.rowsNotCopied())
    if (opened.lost) await this.restore(opened.lost)
    const start = opened.run * CHANGES_PER_RUN
    if (opened.lost || number < start) {
      const begun = beginRun(storage, start, opened.copied)
      // Until then the refill does not count. Otherwise nobody need wait.
      if (opened.lost) await begun
    }
    this.follow()
  }

  /**
   * The browser closes a database that it finds damaged, and all of them after a write on a full disk. If it is
   * refused once, Dexie does not open it again by itself, and no list shows anything.
   */
  private async reopen(): Promise<void> {
    if (this.isReopening) return
    this.isReopening = true
    for (let attempt = 0; ; attempt++) {
      await promiseTimeout(FIRST_WAIT_MS)
      try {
        await this.db.open()
        break
      } catch (error) {
        if (attempt % TOLD_EVERY === 0) this.events.onFailed(error)
      }
    }
    this.isReopening = false
    refreshViews()
  }

  /** Puts the copy ahead of a database that has lost what was just saved. */
  private async sendLost(number: number): Promise<void> {
    const changes = this.uncopied.toSorted((one, other) => one.id - other.id)
    const last = changes.at(-1)?.id ?? 0
    if (last <= number) return
    const rows = changes.flatMap(({ rows }) => rows)
    if (await this.send(this.isWhole ? last : null, rows)) this.setCopied(last)
  }

  private setCopied(last: number): void {
    this.copied = last
    this.uncopied = this.uncopied.filter(({ id }) => id > last)
  }

  /**
   * Whether this release only made the database, and an earlier one, which notes nothing, filled it.
   * With a copy, the rows are those of a refill that was cut short.
   */
  private async wasNeverCopied(): Promise<boolean> {
    const names = tableNames(this.db.storage)
    const keys = await Promise.all(names.map((name) => keysIn(this.db.storage, name)))
    if (keys.every(({ length }) => length === 0)) return false
    const digests = await Promise.all(names.map((name) => this.readDigests(name)))
    return digests.every(({ size }) => size === 0)
  }

  /**
   * Whether an earlier release, which knows of no copy, began this database after the browser had
   * lost the journal. What it lacks was not deleted then.
   */
  private async holdsNothingCopied(): Promise<boolean> {
    let copied = 0
    for (const table of tableNames(this.db.storage)) {
      const digests = await this.readDigests(table)
      const keys = await keysIn(this.db.storage, table)
      // Numbers are given out anew in each database.
      if (keys.some((key) => typeof key === 'string' && digests.has(key))) return false
      copied += digests.size
    }
    return copied > 0
  }

  private async rowsNotCopied(): Promise<Touched> {
    const touched: Touched = new Map()
    for (const table of tableNames(this.db.storage)) {
      if (table === CHANGES) continue
      const digests = await this.readDigests(table)
      const keys = await keysIn(this.db.storage, table)
      touched.set(table, new Set(keys.filter((key) => !digests.has(key))))
    }
    return touched
  }

  private async readDigests(table: string): Promise<Map<RowKey, string>> {
    const database = this.db.name
    return new Map(await bridge.invoke('renderer->main:readCopyDigests', { database, table }))
  }

  private async restore(lost: NonNullable<OpenedCopy['lost']>): Promise<void> {
    this.events.onLost(lost)
    await refill(this.db, lost.highestIds)
    refreshViews()
  }

  /** The host answers a copy after a pause, in which the next changes gather. */
  private follow(): void {
    if (this.isFollowing || !this.run) return
    this.isFollowing = true
    void this.copy(new Map()).catch(console.warn)
  }

  /** Resolves once the copy holds all that has been saved. */
  async copyChanges(): Promise<void> {
    if (this.run) await this.copy(new Map())
  }

  /** Copies these rows as they are now, with all that has changed since the last copy. */
  private copy(touched: Touched, becomesWhole = false): Promise<void> {
    return this.inTurn(async () => {
      this.isFollowing = false
      const { rows, last } = await this.collect(touched).catch(async (error: unknown) => {
        // The browser closes a database in which it finds damage.
        await this.sendLost(0)
        throw error
      })
      if (rows.length === 0 && !becomesWhole) return
      const number = this.isWhole || becomesWhole ? last : null
      if (!(await this.send(number, rows))) return
      this.setCopied(last)
      this.isWhole ||= becomesWhole
    })
  }

  private inTurn(step: () => Promise<void>): Promise<void> {
    const result = this.last.then(step)
    this.last = result.catch(() => {})
    return result
  }

  private async collect(touched: Touched): Promise<{ rows: CopiedRow[]; last: number }> {
    const { storage } = this.db
    // One transaction over all tables: what was written together is copied together.
    const trans = storage.transaction(tableNames(storage), 'readonly')
    const changes = await changesAfter(storage, trans, this.copied)
    for (const { table, keys } of changes) {
      const known = touched.get(table) ?? new Set()
      for (const key of keys) known.add(key)
      if (known.size > 0) touched.set(table, known)
    }
    const found = await Promise.all(
      Array.from(touched, async ([table, keys]) => {
        const rows = await readRows(storage.table(table), trans, [...keys])
        return { table, rows }
      }),
    )
    const rows = found.flatMap(({ table, rows }) =>
      Array.from(rows, ([key, value]): CopiedRow[] => {
        // The copy may still have what the browser has lost.
        if (value === UNREADABLE) return []
        return [[table, key, value === undefined ? null : codec.encode(value)]]
      }).flat(),
    )
    return { rows, last: changes.at(-1)?.id ?? this.copied }
  }

  private async send(number: number | null, rows: CopiedRow[]): Promise<boolean> {
    const { run } = this
    const database = this.db.name
    try {
      const isKept = await bridge.invoke('renderer->main:writeCopy', {
        database,
        run,
        number,
        rows,
      })
      if (!isKept) {
        this.run = 0
        this.uncopied = []
      }
      return isKept
    } catch (error) {
      void this.recover()
      throw error
    }
  }

  /** The disk may have room again, or the copy was damaged and begins anew. */
  private async recover(): Promise<void> {
    if (this.isRecovering) return
    this.isRecovering = true
    for (let wait = FIRST_WAIT_MS; ; wait = Math.min(wait * 4, LONGEST_WAIT_MS)) {
      await promiseTimeout(wait)
      try {
        await this.open()
        await this.copyChanges()
        await this.compare()
        this.isRecovering = false
        return
      } catch (error) {
        console.warn(error)
        if (wait === FIRST_WAIT_MS) this.events.onFailed(error)
      }
    }
  }

  /**
   * Reads every row, to find what the browser has lost and what was written past the notes.
   * Afterwards the copy is whole.
   */
  async compare(): Promise<void> {
    await this.db.open()
    for (const table of tableNames(this.db.storage)) {
      if (table !== CHANGES) await this.compareTable(table)
    }
    if (!this.isWhole) await this.copy(new Map(), true)
  }

  private async compareTable(name: string): Promise<void> {
    const { storage } = this.db
    const digests = await this.readDigests(name)
    const keys = await keysIn(storage, name)
    let size = 1
    for (let start = 0; start < keys.length;) {
      await idle()
      const began = performance.now()
      const some = keys.slice(start, start + size)
      start += size
      const trans = storage.transaction([name], 'readonly')
      const rows = await readRows(storage.table(name), trans, some)
      const unreadable: RowKey[] = []
      const uncopied: RowKey[] = []
      const changed: RowKey[] = []
      for (const key of some) {
        const row = rows.get(key)
        const digest = digests.get(key)
        digests.delete(key)
        // Deleted since the keys were read.
        if (row === undefined) continue
        if (row === UNREADABLE) unreadable.push(key)
        else if (!digest) uncopied.push(key)
        else if (digest !== textDigest(codec.encode(row))) changed.push(key)
      }
      // A row can hold a word or a book.
      const isQuick = performance.now() - began < UNNOTICED_MS
      size = isQuick ? Math.min(size * 2, COMPARED_AT_ONCE) : Math.ceil(size / 2)
      if (unreadable.length > 0) await this.repair(name, unreadable)
      if (uncopied.length > 0) await this.copy(new Map([[name, new Set(uncopied)]]))
      if (changed.length > 0) await this.settle(name, changed)
    }
    if (digests.size > 0) await this.settle(name, [...digests.keys()])
  }

  /** Without a note, it is the browser that has lost these rows, or damaged them. */
  private async settle(name: string, keys: RowKey[]): Promise<void> {
    // An earlier release notes nothing, and is right in all that differs.
    if (this.isWhole) await this.takeBack(name, keys, 0)
    else await this.copy(new Map([[name, new Set(keys)]]))
  }

  /** One after another, because all readers of a table fail at the same rows. */
  private repair(name: string, keys: RowKey[]): Promise<void> {
    const repairing = this.lastRepair.then(async () => {
      const { storage } = this.db
      const last = await lastChange(storage)
      const trans = storage.transaction([name], 'readonly')
      const rows = await readRows(storage.table(name), trans, keys)
      const unreadable = keys.filter((key) => rows.get(key) === UNREADABLE)
      await this.takeBack(name, unreadable, last)
      await this.giveUp(name, unreadable)
    })
    this.lastRepair = repairing.catch(() => {})
    return repairing
  }

  /** Leaves alone what has been written after that change. */
  private async takeBack(name: string, keys: RowKey[], change: number): Promise<void> {
    const table = this.db.table(name)
    const changes = this.db.table<Change, number>(CHANGES)
    const { outbound } = this.db.storage.table(name).schema.primaryKey
    let isMended = false
    for (let start = 0; start < keys.length; start += COMPARED_AT_ONCE) {
      const some = keys.slice(start, start + COMPARED_AT_ONCE)
      const rows = await Promise.all(some.map((key) => this.readCopied(name, key)))
      const found = some.flatMap((key, index) => (rows[index] ? [{ key, row: rows[index] }] : []))
      await this.db.transaction('rw', table, changes, async () => {
        const later = await changes.where('id').above(change).toArray()
        const written = new Set(later.flatMap(({ table, keys }) => (table === name ? keys : [])))
        const lost = found.filter(({ key }) => !written.has(key))
        if (lost.length === 0) return
        await table.bulkPut(
          lost.map(({ row }) => codec.decode(row)),
          outbound ? lost.map(({ key }) => key) : undefined,
        )
        isMended = true
      })
    }
    // Otherwise they would only fail again.
    if (isMended) refreshViews()
  }

  /** What neither side has any more would keep all other rows of its table from being read. */
  private async giveUp(name: string, keys: RowKey[]): Promise<void> {
    const gone = this.isWhole ? await keysGone(this.db.storage, name, keys) : []
    if (gone.length === 0) return
    await this.db.table(name).bulkDelete(gone)
    this.events.onRowsLost(this.date)
    refreshViews()
  }

  private async readCopied(table: string, key: RowKey): Promise<string | null> {
    const database = this.db.name
    const text = await bridge.invoke('renderer->main:readCopiedRow', { database, table, key })
    console.warn(`A row of ${table} was lost${text ? ', and comes from the copy' : ''}:`, key)
    return text
  }
}
