// @ts-check
// Plain JavaScript, so that unit tests can start it as it stands.
import { statfsSync } from 'node:fs'
import { CHANGES_PER_RUN, EARLIER_RELEASE, textDigest } from '../../shared/journal/copyRules.js'
import { answerCalls } from '../platform/system/helperCalls.js'

/** @typedef {import('@shared/journal/followedDatabase').CopiedRow} CopiedRow */
/** @typedef {import('@shared/journal/followedDatabase').RowKey} RowKey */

/**
 * @typedef {object} State What is known of one database, beside its rows.
 * @property {number} run
 * @property {number} copied
 * @property {number} date When the last change came.
 * @property {Record<string, number>} highestIds By table, of all rows that ever were: a number that
 * has named a row is never given out again.
 * @property {boolean} [isMarked] Whether the folder has a mark that tells of a backup copied over it.
 */

const PAGE_CHARACTERS = 4_000_000
const DIGEST_LENGTH = textDigest('').length
/** Follows every table's name. */
const AFTER_TABLES = '~'

const ROOM = 8 * 1024 * 1024
/** In pieces, so that pages which lie apart will do, and the file need not grow each time. */
const PIECE = 16 * 1024
/** Less than this is left to the browser. */
const LEAST_FREE = 10 * ROOM

/** @type {import('lmdb').RootDatabase<string, (string | number)[]>} */
let copy

/**
 * Not at the start of the process: the host takes a process that ends for the work of a damaged file,
 * and must hear of every other reason as an error.
 */
async function openFile() {
  const { open } = await import('lmdb')
  copy ??= open({
    path: String(process.argv[2]),
    noSubdir: true,
    encoding: 'string',
    // Otherwise a write would be reported before it is on the disk.
    overlappingSync: false,
  })
}

/**
 * A database's state lies under its name, and each row under database, table and key.
 * @param {string} database
 * @returns {State}
 */
function stateOf(database) {
  const stored = copy.get([database])
  return stored ? JSON.parse(stored) : { run: 0, copied: 0, date: 0, highestIds: {} }
}

/** @param {string} database @param {State} state */
const setState = (database, state) => void copy.put([database], JSON.stringify(state))

function databases() {
  const names = []
  let start = ['']
  for (;;) {
    // A key of one part comes back as that part.
    const [database] = Array.from(copy.getKeys({ start, limit: 1 })).flat()
    if (database === undefined) return names
    names.push(String(database))
    start = [String(database), AFTER_TABLES]
  }
}

/** When the last change came to any database: one of them can be years behind the others. */
const lastDate = () => Math.max(0, ...databases().map((database) => stateOf(database).date))

/** @param {string} stored */
function checkedText(stored) {
  const text = stored.slice(DIGEST_LENGTH)
  return stored.startsWith(textDigest(text)) ? text : null
}

/** A damaged page can end a reading early. What came before it must not pass for the whole journal. */
function refuseGaps() {
  const { entryCount } = /** @type {{ entryCount: number }} */ (copy.getStats())
  if (Array.from(copy.getKeys()).length !== entryCount)
    throw new Error('MDB_CORRUPTED: rows are gone')
}

/**
 * The file takes no longer ones. What has one was brought by an earlier release, and had better be missing
 * here than keep the journal from opening.
 * @param {RowKey} key
 */
const canHold = (key) => Buffer.byteLength(String(key)) < 1900

/** Characters that the copy takes before it makes room again. */
let roomLeft = 0

/**
 * Keeps free pages in the file. On a full disk the browser can lose what it has reported as saved, and
 * then this copy alone has it, if it could still be written.
 * @param {number} taken
 */
function keepRoom(taken) {
  roomLeft -= taken
  if (roomLeft > 0) return
  const { bavail, bsize } = statfsSync(String(process.argv[2]))
  if (bavail * bsize < LEAST_FREE) return
  roomLeft = ROOM / 4
  try {
    const places = Array.from({ length: ROOM / PIECE }, (_, index) => ['~room', index])
    copy.transactionSync(() => {
      for (const place of places) void copy.put(place, ' '.repeat(PIECE))
    })
    // Freed pages can be used again from the second transaction on.
    for (const some of [places.slice(1), places.slice(0, 1)]) {
      copy.transactionSync(() => {
        for (const place of some) void copy.remove(place)
      })
    }
  } catch (error) {
    // A quota may allow less than is free. What was to be written is there all the same.
    console.warn(error)
  }
}

/** The databases that this process has opened, each in a run of its own. */
const opened = new Set()

const functions = {
  /** Opens the file, as every call does. */
  connect() {},

  /** Every database counts as lost when it is next opened, whatever its number. */
  distrustDatabases() {
    copy.transactionSync(() => {
      for (const database of databases()) {
        const state = stateOf(database)
        if (state.copied > 0) setState(database, { ...state, copied: Number.MAX_SAFE_INTEGER })
      }
    })
  },

  /** @param {string} database @param {number} number */
  open(database, number) {
    const before = stateOf(database)
    const state = { ...before }
    const numberOfRun = Math.floor(number / CHANGES_PER_RUN)
    // Then this copy was put back from a backup: alone, or, where no mark would tell, with the database.
    const isOlder = numberOfRun > state.run
    const isLost =
      state.copied > 0 &&
      number !== EARLIER_RELEASE &&
      (number < state.copied || (isOlder && !state.isMarked))
    if (isLost) refuseGaps()
    if (isLost || !opened.has(database)) state.run = Math.max(state.run, numberOfRun) + 1
    // Only the run that begins once it has been filled again is right, also for the next start.
    if (isLost) state.copied = state.run * CHANGES_PER_RUN
    // All rows are compared, since nothing notes what such a copy lacks.
    else if (isOlder || number === EARLIER_RELEASE) state.copied = 0
    state.isMarked = true
    // On a full disk, a database that is only opened again must not need room.
    if (state.run !== before.run || state.copied !== before.copied) {
      copy.transactionSync(() => setState(database, state))
    }
    opened.add(database)
    return { ...state, isLost, date: isLost ? lastDate() : state.date }
  },

  /** @param {string} database @param {[string, RowKey]} [after] */
  read(database, after) {
    /** @type {CopiedRow[]} */
    const rows = []
    let characters = 0
    const start = [database, ...(after ?? [''])]
    for (const { key, value } of copy.getRange({ start, end: [database, AFTER_TABLES] })) {
      const [, table, id] = /** @type {[string, string, RowKey]} */ (key)
      if (table === after?.[0] && id === after[1]) continue
      rows.push([table, id, checkedText(value)])
      characters += value.length
      if (characters > PAGE_CHARACTERS) break
    }
    return rows
  },

  /** @param {string} database @param {string} table @param {RowKey} key */
  readRow(database, table, key) {
    const stored = copy.get([database, table, key])
    return stored === undefined ? null : checkedText(stored)
  },

  /** @param {string} database @param {string} table */
  readDigests(database, table) {
    const range = { start: [database, table], end: [database, `${table} `] }
    return Array.from(
      copy.getRange(range),
      /** @returns {[RowKey, string]} */
      ({ key, value }) => {
        const isWhole = checkedText(value) !== null
        return [key[2] ?? '', isWhole ? value.slice(0, DIGEST_LENGTH) : '']
      },
    )
  },

  /**
   * @param {string} database
   * @param {number} run
   * @param {number | null} number
   * @param {CopiedRow[]} rows
   */
  write(database, run, number, rows) {
    copy.transactionSync(() => {
      const state = stateOf(database)
      if (state.run !== run) throw new Error('The journal has been opened anew')
      for (const [table, key, text] of rows) {
        if (!canHold(key)) continue
        const place = [database, table, key]
        if (text === null) void copy.remove(place)
        else void copy.put(place, textDigest(text) + text)
        if (typeof key !== 'number') continue
        state.highestIds[table] = Math.max(state.highestIds[table] ?? 0, key)
      }
      if (number !== null) state.copied = number
      state.date = Date.now()
      setState(database, state)
    })
    keepRoom(rows.reduce((sum, [, , text]) => sum + (text?.length ?? 0), 0))
  },
}

/** @typedef {typeof functions} CopyFunctions */

answerCalls(functions, openFile)
