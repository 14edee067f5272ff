import { existsSync } from 'node:fs'
import { readdir, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { logRecords } from './logRecords'

/** The two numbers never fall, so a lower one is that of another database. */
export interface DatabaseState {
  /** How many changes were ever made. */
  changes: number
  /** Rises when the browser opens the database. */
  generation: number
  /** What the database consists of, even if its log is missing. Other files are left over. */
  files: string[]
}

const POINTER = 'CURRENT'
const NUMBERED = /^(\d+)\.(log|ldb|sst)$/

const Tag = {
  comparator: 1,
  firstLog: 2,
  nextFile: 3,
  changes: 4,
  compaction: 5,
  removedTable: 6,
  addedTable: 7,
  earlierLog: 9,
}

/** Follows a manifest's edits to the tables, by number, and the counters of the present. */
function readManifest(manifest: Buffer) {
  const tableSizes = new Map<number, number>()
  const counters = new Map<number, number>()
  for (const edit of logRecords(manifest)) {
    let at = 0
    const number = () => {
      let value = 0
      for (let scale = 1; ; scale *= 128) {
        const byte = edit.readUInt8(at++)
        value += (byte % 128) * scale
        if (byte < 128) return value
      }
    }
    const skipText = () => {
      const length = number()
      at += length
    }
    while (at < edit.length) {
      const tag = number()
      if (tag === Tag.comparator) {
        skipText()
      } else if (tag === Tag.compaction) {
        number()
        skipText()
      } else if (tag === Tag.removedTable) {
        number()
        tableSizes.delete(number())
      } else if (tag === Tag.addedTable) {
        number()
        tableSizes.set(number(), number())
        skipText()
        skipText()
      } else {
        counters.set(tag, number())
      }
    }
  }
  if (![Tag.firstLog, Tag.nextFile, Tag.changes].every((tag) => counters.has(tag))) {
    throw new Error('The manifest is incomplete')
  }
  return { tableSizes, counters }
}

/** A log's record starts with the number of its first change, and how many there are. */
function lastChange(batch: Buffer): number {
  return Number(batch.readBigUInt64LE(0)) + batch.readUInt32LE(8) - 1
}

/**
 * Reads as much of a database as the browser does when it opens one, so not the tables themselves.
 * Null where there is none; rejects where the browser would find it damaged, and delete it.
 */
export async function readDatabase(folder: string): Promise<DatabaseState | null> {
  const names = existsSync(folder) ? await readdir(folder) : []
  const numbered = names.flatMap((name) => {
    const [, number, kind] = NUMBERED.exec(name) ?? []
    return number ? [{ name, number: Number(number), kind }] : []
  })
  if (!names.includes(POINTER) && numbered.length === 0) return null

  const pointer = await readFile(join(folder, POINTER), 'utf8')
  const [, manifest, generation] = /^(MANIFEST-(\d+))\n$/.exec(pointer) ?? []
  if (!manifest) throw new Error(`${POINTER} names no manifest`)
  const { tableSizes, counters } = readManifest(await readFile(join(folder, manifest)))
  const files = [POINTER, manifest]
  for (const { name, number, kind } of numbered) {
    if (kind === 'log' || !tableSizes.has(number)) continue
    const { size } = await stat(join(folder, name))
    if (size < tableSizes.get(number)!) throw new Error(`${name} has been cut short`)
    tableSizes.delete(number)
    files.push(name)
  }
  if (tableSizes.size > 0) throw new Error(`${tableSizes.size} tables are missing`)

  let changes = counters.get(Tag.changes)!
  const firstLog = counters.get(Tag.firstLog)!
  // The browser would take a missing log for an empty one.
  if (!numbered.some(({ number }) => number === firstLog)) {
    files.push(`${String(firstLog).padStart(6, '0')}.log`)
  }
  for (const { name, number, kind } of numbered) {
    const isCurrent = number >= firstLog || number === counters.get(Tag.earlierLog)
    if (kind !== 'log' || !isCurrent) continue
    for (const batch of logRecords(await readFile(join(folder, name)))) {
      changes = Math.max(changes, lastChange(batch))
    }
    files.push(name)
  }
  return { changes, generation: Number(generation), files }
}
