import { existsSync } from 'node:fs'
import { appendFile, readFile, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { DRAFT_NAMES, type DraftName } from '@shared/channels/app'
import { z } from 'zod'
import { inSpareRoom } from '../../disk/spareRoom'
import type { HostContext } from '../context'
import { SealedFile } from './sealedFile'

/** Also holds the new files of the open entry. */
const DRAFT_FOLDER = 'draftFiles'

/** How often an entry may hold up the window as it opens again. */
const MOST_OPENINGS = 3

/** What ends the window sooner came from outside. */
const OPENING_MS = 2000

/** Keeps what is being written, whatever happens to the window. */
export function registerDraftChannels(context: HostContext): void {
  const { channels, secrets, userDataFolder } = context
  const files = new Map(
    DRAFT_NAMES.map((name) => {
      const path = join(DRAFT_FOLDER, `${name}.bin`)
      return [name, new SealedFile(userDataFolder, path, secrets.encryptionKey)] as const
    }),
  )
  /** What the window gave last. It outlasts the window also while the disk is full. */
  const latest = new Map<DraftName, string | null>()
  /** One mark for each time that the entry held up the window. */
  const openings = join(userDataFolder, DRAFT_FOLDER, 'entry.openings')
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
    const { length } = await readFile(openings, 'utf8').catch(() => '')
    if (length >= MOST_OPENINGS) throw new Error('The window has ended each time it was opened')
    stopWaiting()
    opening = setTimeout(() => void countOpening().catch(console.error), OPENING_MS)
  }

  async function countOpening(): Promise<void> {
    if (opening) await appendFile(openings, '|')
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
    if (name === 'entry') await forgetOpenings()
    const ending = `${Date.now()}.damaged`
    const kept = name === 'entry' ? [`${name}.bin`, 'editor'] : [`${name}.bin`]
    for (const part of kept) {
      const path = join(userDataFolder, DRAFT_FOLDER, part)
      if (existsSync(path)) await rename(path, `${path}.${ending}`)
    }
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
