import { existsSync } from 'node:fs'
import { mkdir, readFile, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { HostContext } from '@host/app/context'
import { ENCRYPTED_DATA } from '@host/app/storage/secrets'
import { closeToOthers } from '@host/disk/closeToOthers'
import { safeSegment } from '@host/disk/safeSegment'
import { hasRoomFor } from '@host/disk/unwritable'
import { watchPlace } from '@host/disk/watchPlace'
import { writeAtomically } from '@host/disk/writeAtomically'
import type { OpenedCopy } from '@shared/channels/journal'
import { EARLIER_RELEASE } from '@shared/journal/copyRules.js'
import type { CopiedRow } from '@shared/journal/followedDatabase'
import { z } from 'zod'
import { EarlierCopies } from './earlierCopies'
import { FormerFiles } from './formerFiles'
import { JournalCopy } from './journalCopy'
import { markFolder } from './markFolder'

const PAUSE_MS = 200
const LONGEST_CLOSING_MS = 5000

/** A disk that others are filling takes longer for this than a saved row to reach the copy. */
const ROOM_TO_SAVE = 16 * 1024 * 1024

const database = z.string()
const key = z.union([z.string(), z.number()])
const number = z.number().int().nonnegative()
const row: z.ZodType<CopiedRow> = z.tuple([z.string(), key, z.string().nullable()])

/**
 * Only a window writes settings and photos, and it opens after both of these have been made. With them gone,
 * nothing else tells that there was a journal. The next start begins a new one.
 */
async function requireJournal(context: HostContext, folder: string): Promise<void> {
  const { userDataFolder, platform } = context
  const isInUse = ENCRYPTED_DATA.some((name) => existsSync(join(userDataFolder, name)))
  if (!isInUse || existsSync(folder) || existsSync(platform.app.databaseFolder)) return
  await mkdir(folder, { mode: 0o700 })
  throw new Error(
    `The journal is gone from ${userDataFolder}, and so is its copy. Restore that folder from a backup, or start Rideva again to begin an empty journal.`,
  )
}

/**
 * Keeps a copy of the rows that the window's databases hold. The browser deletes a database that it
 * finds damaged, and its files are its own affair: only the rows can be relied on.
 */
export async function startJournal(context: HostContext): Promise<void> {
  const { app } = context.platform
  const folder = join(context.userDataFolder, 'journal')
  const copiesFolder = join(context.userDataFolder, 'journalCopies')
  const isInPlace = watchPlace(context.userDataFolder)
  const copy = new JournalCopy(join(folder, 'rows.mdb'))
  const formerFiles = new FormerFiles(app.databaseFolder, folder)
  const earlierCopies = new EarlierCopies(copiesFolder, app.databaseFolder)
  /** Tells the next start that the databases are of no use. */
  const lostMark = join(folder, 'lost')
  /** Tells that a database once had rows, should both it and the copy come up empty. */
  const markOf = (name: string) => join(folder, `${safeSegment(name)}.begun`)
  /** Names the folder with what was left of lost databases, until all are whole again. */
  const refillMark = join(folder, 'refilling')
  let isDeleted = false
  let isClosing = false
  let onCopied = () => {}
  let former: Promise<string> | undefined
  for (const texts of [folder, copiesFolder, app.databaseFolder]) await closeToOthers(texts)
  const isEarlierBackup = await earlierCopies.isAmongNewerFiles()
  const isUseless = isEarlierBackup || existsSync(lostMark)
  if (isUseless && existsSync(app.databaseFolder)) await formerFiles.clearTheWay()
  if (!existsSync(app.databaseFolder)) await earlierCopies.putBack()
  await requireJournal(context, folder)
  await rm(lostMark, { force: true })
  await formerFiles.hold()
  await copy.requireAccess()
  await markFolder(folder, async () => {
    // The browser takes the files of both for one database, and pictures are named by ids of either.
    await copy.call('distrustDatabases')
    const pictures = join(context.userDataFolder, 'thumbnailFiles')
    await rm(pictures, { recursive: true, force: true, maxRetries: 3 })
  })
  // While the browser starts, so that the window need not wait. It will hear of any failure.
  copy.call('connect').catch(() => {})

  async function refuse(canRestore: boolean): Promise<never> {
    if (canRestore) await writeAtomically(lostMark, '')
    const message = canRestore
      ? `The journal is damaged. What is left of it is in ${folder}. Start Rideva again to bring it back from the last copy.`
      : `The journal is damaged, and so is its copy. What is left of both is in ${folder}. Restore ${context.userDataFolder} from a backup, or move it away to start with an empty journal.`
    void app.abort(message)
    throw new Error(message)
  }

  /** After a refill that was cut short, the latest files hold only half of what the first ones do. */
  async function keepFormer(): Promise<string> {
    const kept = await formerFiles.keep()
    const first = await readFile(refillMark, 'utf8').catch(() => '')
    if (first && existsSync(join(folder, first))) return join(folder, first)
    if (kept) await writeAtomically(refillMark, basename(kept)).catch(console.warn)
    return kept
  }

  async function open(name: string, number: number): Promise<OpenedCopy | null> {
    // Until the window has deleted the databases as well, they must not be copied again.
    if (isDeleted && number > 0) return null
    isDeleted = false
    // The copy is newer than such a backup, which is right all the same, unless it came up empty.
    const state = isEarlierBackup && number > EARLIER_RELEASE ? EARLIER_RELEASE : number
    const { isLost, highestIds, run, copied, date } = await copy.call('open', name, state)
    if (isLost) {
      // The journal comes back from its copy, whatever becomes of them.
      former ??= keepFormer().catch(() => '')
      return { run, copied, date, isWhole: true, lost: { date, folder: await former, highestIds } }
    }
    const hadRows = existsSync(markOf(name)) || (earlierCopies.exist && name === 'main')
    if (number === 0 && copied === 0 && hadRows) {
      // Nothing else may be left of the journal, however often its user tries to start.
      await (former ?? formerFiles.keep(Infinity))
      return refuse(await earlierCopies.hasSpare())
    }
    const isNew = number === 0
    const isWhole = isNew || (copied > 0 && !earlierCopies.exist)
    return { run, copied, date, isWhole, lost: null }
  }

  const { channels } = context
  channels.handle(
    'renderer->main:setDatabasesAside',
    { argument: z.enum(['now', 'atNextStart', 'undo']) },
    async (order) => {
      // While the browser is using their files, they cannot be moved.
      if (order === 'atNextStart') return refuse(true)
      if (order === 'undo') {
        if (former) await formerFiles.putBack(await former)
        former = undefined
        return
      }
      // They may never have been copied, and yet an empty journal must not take their place.
      await writeAtomically(markOf('main'), '')
      former = formerFiles.clearTheWay()
      await former
    },
  )
  channels.handle(
    'renderer->main:openCopy',
    { argument: z.object({ database, number }) },
    (opened) => open(opened.database, opened.number),
  )
  channels.handle(
    'renderer->main:readCopy',
    { argument: z.object({ database, after: z.tuple([z.string(), key]).optional() }) },
    ({ database, after }) => copy.call('read', database, after),
  )
  channels.handle(
    'renderer->main:readCopiedRow',
    { argument: z.object({ database, table: z.string(), key }) },
    ({ database, table, key }) => copy.call('readRow', database, table, key),
  )
  channels.handle(
    'renderer->main:readCopyDigests',
    { argument: z.object({ database, table: z.string() }) },
    ({ database, table }) => copy.call('readDigests', database, table),
  )
  channels.handle(
    'renderer->main:writeCopy',
    {
      argument: z.object({ database, run: number, number: number.nullable(), rows: z.array(row) }),
    },
    async ({ database, run, number, rows }) => {
      if (isDeleted) return false
      if (rows.length > 0 && !existsSync(markOf(database))) {
        await writeAtomically(markOf(database), '')
      }
      // The window sends the next changes once it has this answer, and its own timers nearly stand
      // still while it is out of sight. A copy that is still being made has no number: there the
      // next rows are ready.
      const pause = isClosing || number === null ? null : delay(PAUSE_MS)
      await Promise.all([copy.call('write', database, run, number, rows), pause])
      return true
    },
  )
  channels.handle(
    'renderer->main:hasRoomToSave',
    // Where the system cannot tell, a save must still be possible.
    { argument: z.void(), failure: true },
    // In a folder that was renamed or deleted, the browser goes on as if nothing had happened, while
    // new photos go to where the folder was.
    async () => (await isInPlace()) && hasRoomFor(ROOM_TO_SAVE, context.userDataFolder),
  )
  channels.handle('renderer->main:copiesAreWhole', { argument: z.void() }, async () => {
    await formerFiles.release()
    await rm(refillMark, { force: true })
    await earlierCopies.delete()
  })
  channels.handle('renderer->main:changesAreCopied', { argument: z.void() }, () => onCopied())
  app.beforeClose(async () => {
    if (!context.mainWindow()) return
    isClosing = true
    const copied = new Promise<void>((resolve) => (onCopied = resolve))
    context.post('main->renderer:copyChanges', undefined)
    await Promise.race([copied, delay(LONGEST_CLOSING_MS)])
  })
  context.onReset(async () => {
    isDeleted = true
    await copy.delete()
    await formerFiles.delete()
    await earlierCopies.delete()
  })
  context.onQuit(() => copy.close())
}
