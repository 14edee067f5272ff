/*
 * Damages an application's stored files by rewriting, shortening or deleting them on disk. The
 * exported table maps a readable name to a function that takes the application and a number from 0
 * to 1, which some kinds use to choose where in a file to strike. Most entries go through one
 * helper that finds the browser's database files by pattern and changes each match; the rest act
 * on the journal's copy or on the whole browser profile.
 */
import { readdirSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { App } from '../harness'

const PAGE = 4096

export const profile = ({ userData }: App) => join(userData, 'browser')

/** The files of one kind in which the browser keeps its databases; the last is the newest. */
export function journalFiles(app: App, kind: RegExp): string[] {
  const folder = join(profile(app), 'Default/IndexedDB')
  const paths = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => kind.test(name))
    .map((name) => join(folder, name))
  // A pattern such as the one for long texts matches folders too, and those can be neither read
  // nor removed like files.
  return paths.filter((path) => statSync(path).isFile())
}

export function flipBit(path: string): void {
  const bytes = readFileSync(path)
  bytes[bytes.length >> 1]! ^= 1
  writeFileSync(path, bytes)
}

/** As a power cut leaves a page that was not written yet. `place` is from 0 to 1. */
export function tearPage(path: string, place: number): void {
  const bytes = readFileSync(path)
  // With 10,000 bytes and a place of 0.5, 4999.5 / 4096 rounds down to page 1, so bytes 4096 to
  // 8191 become zero. Subtracting one keeps a place of 1 within the last page.
  const start = Math.floor((place * (bytes.length - 1)) / PAGE) * PAGE
  writeFileSync(path, bytes.fill(0, start, Math.min(start + PAGE, bytes.length)))
}

const cutShort = (path: string, place: number) =>
  truncateSync(path, Math.floor(statSync(path).size * place))

const LOG = /\d\.log$/
const TABLE = /\.ldb$/
/** Without an ending, in the browser's other format. */
const OTHER = /_0[/\\][^.]+$/

type Damage = (app: App, place: number) => void

/**
 * Where no file matches, the damage does nothing and the files stay as they were.
 */
const toFiles =
  (kind: RegExp, change: (path: string, place: number) => void): Damage =>
  (app, place) =>
    journalFiles(app, kind).forEach((path) => change(path, place))

export const DAMAGES: Record<string, Damage> = {
  'a torn page of the log': toFiles(LOG, tearPage),
  'a log that is cut short': toFiles(LOG, cutShort),
  'a damaged table': toFiles(TABLE, flipBit),
  'missing tables': toFiles(TABLE, (path) => rmSync(path)),
  'an empty pointer': toFiles(/CURRENT$/, (path) => writeFileSync(path, '')),
  'a missing list of files': toFiles(/MANIFEST-/, (path) => rmSync(path)),
  'missing long texts': toFiles(/\.blob[/\\]/, (path) => rmSync(path)),
  'a torn page of the other format': toFiles(OTHER, tearPage),
  'another browser': (app) => rmSync(profile(app), { recursive: true }),
  'a copy that is cut short': ({ userData }, place) =>
    cutShort(join(userData, 'journal/rows.mdb'), place),
  'a torn page of the copy': ({ userData }, place) =>
    tearPage(join(userData, 'journal/rows.mdb'), place),
}
