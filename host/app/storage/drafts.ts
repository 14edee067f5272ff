import { existsSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { appendFile, readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { DRAFT_NAMES, type DraftName } from '@shared/channels/app'
import { z } from 'zod'
import { inSpareRoom } from '../../disk/spareRoom'
import type { HostContext } from '../context'
import { SealedFile } from './sealedFile'

/** Also holds the new files of the open entry. */
const DRAFT_FOLDER = 'draftFiles'

/** Ends the names of what the next start brings back. */
const WAITING = '.waiting'

/** How often an entry may hold up the window as it opens again, until one start goes without it. */
const MOST_OPENINGS = 3

/** The start after that tries it once more: only if it fails as well is the entry at fault. */
const LAST_OPENING = MOST_OPENINGS + 1

/** For one opening. */
const MARK = '|'

/** What ends the window sooner came from outside. */
const OPENING_MS = 2000

/** Keeps what is being written, whatever happens to the window. */
export function registerDraftChannels(context: HostContext): void {
  const { channels, secrets, userDataFolder, windowLock } = context
  const pathOf = (file: string) => join(userDataFolder, DRAFT_FOLDER, file)
  const entryParts = [pathOf('entry.bin'), pathOf('editor')] as const
  const isWaiting = () => existsSync(entryParts[0] + WAITING)
  const files = new Map(
    DRAFT_NAMES.map((name) => {
      const path = join(DRAFT_FOLDER, `${name}.bin`)
      return [name, new SealedFile(userDataFolder, path, secrets.encryptionKey)] as const
    }),
  )
  /** What the window gave last. It outlasts the window also while the disk is full. */
  const latest = new Map<DraftName, string | null>()
  /** One mark for each time that the entry held up the window. */
  const openings = pathOf('entry.openings')
  const countOpenings = async () => (await readFile(openings, 'utf8').catch(() => '')).length
  let opening: NodeJS.Timeout | undefined
  const settled = async () => {
    for (const file of files.values()) await file.settled()
  }

  /** The page on which a reset was asked for still shows what was written there. */
  let isClosed = false
  context.onPageLoad(() => (isClosed = false))
  context.onReset(async () => {
    isClosed = true
    latest.clear()
    for (const file of files.values()) await file.write(() => null)
  })
  context.onQuit(settled)
  // Whoever quits just then has not been held up by it.
  context.onQuit(async (hasFailed) => (hasFailed ? countOpening() : stopWaiting()))

  async function startOpening(): Promise<void> {
    const count = await countOpenings()
    if (count === MOST_OPENINGS || count > LAST_OPENING) {
      throw new Error('The window has ended each time it was opened')
    }
    stopWaiting()
    opening = setTimeout(() => void countOpening().catch(console.error), OPENING_MS)
    // The computer fell asleep. A window that is held up cannot lock itself.
    void windowLock.untilLocked().then(forgetOpenings).catch(console.error)
  }

  async function countOpening(): Promise<void> {
    if (opening) await appendFile(openings, MARK)
    stopWaiting()
  }

  async function forgetOpenings(): Promise<void> {
    stopWaiting()
    await rm(openings, { force: true })
  }

  function stopWaiting(): void {
    clearTimeout(opening)
    opening = undefined
  }

  /** The next draft must not replace what someone may still be able to read, nor delete its files. */
  async function putAside(name: DraftName): Promise<void> {
    latest.delete(name)
    const isEntry = name === 'entry'
    const comesBack = isEntry && !isWaiting() && (await countOpenings()) === MOST_OPENINGS
    if (isEntry) await forgetOpenings()
    const ending = comesBack ? WAITING : `.${Date.now()}.damaged`
    for (const path of isEntry ? entryParts : [pathOf(`${name}.bin`)]) {
      if (existsSync(path)) await rename(path, path + ending)
    }
  }

  function bringBack(): void {
    if (!isWaiting() || existsSync(entryParts[0])) return
    // The text comes last: without it, an end in between would leave its files behind.
    for (const path of entryParts.toReversed()) {
      if (!existsSync(path + WAITING)) continue
      rmSync(path, { recursive: true, force: true })
      renameSync(path + WAITING, path)
    }
    writeFileSync(openings, MARK.repeat(LAST_OPENING))
  }

  try {
    bringBack()
  } catch (error) {
    console.error('The entry that held up the window could not be brought back:', error)
  }

  const name = z.enum(DRAFT_NAMES)
  channels.handle(
    'renderer->main:keepDraft',
    { argument: z.object({ name, text: z.string().nullable() }) },
    async ({ name, text }) => {
      if (isClosed) return
      latest.set(name, text)
      const write = async () => files.get(name)?.write(() => latest.get(name) ?? null)
      await inSpareRoom(userDataFolder, write)
    },
  )
  channels.handle('renderer->main:entryHasOpened', { argument: z.unknown() }, forgetOpenings)
  channels.handle('renderer->main:hasDraft', { argument: name }, async (name) => {
    const given = latest.get(name)
    return given === undefined ? existsSync(files.get(name)?.path ?? '') : given !== null
  })
  channels.handle('renderer->main:retrieveDraft', { argument: name }, async (name) => {
    try {
      const given = latest.get(name)
      const text = given === undefined ? ((await files.get(name)?.read()) ?? null) : given
      if (name === 'entry' && text !== null) await startOpening()
      return text
    } catch (error) {
      await putAside(name)
      throw error
    }
  })
}
