/*
 * Appends log lines from the page to one text file per channel, and empties the log folder on
 * request. Both kinds of work go through one queue, so clearing removes the lines that came before
 * it and spares those that came after. Quitting waits until the queue is idle.
 */
import { appendFile, mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import PQueue from 'p-queue'
import { z } from 'zod'
import { safeSegment } from '../../disk/safeSegment'
import type { HostContext } from '../context'

const logLine = z.object({ channel: z.string().nullish(), message: z.string().nullish() })

export async function registerLogChannels(context: HostContext): Promise<void> {
  const { channels, platform, userDataFolder } = context
  const folder = join(userDataFolder, 'logFiles')
  const lineEnd = platform.app.os === 'win32' ? '\r\n' : '\n'
  await mkdir(folder, { recursive: true })

  // Lines keep their order, and a log that fails never troubles its writer.
  const queue = new PQueue({ concurrency: 1 })
  // Success and failure both end in undefined, so a full disk loses the line but rejects nothing.
  const quietly = (work: () => Promise<unknown>) => queue.add(work).then(ignore, ignore)
  context.onQuit(() => queue.onIdle())

  channels.handle('renderer->main:writeLog', { argument: logLine, failure: undefined }, (line) => {
    const file = join(folder, `${safeSegment(line.channel || 'misc')}.txt`)
    // The time is taken on arrival, not when the queue gets to the line.
    const text = `${new Date().toISOString()} | ${line.message ?? ''}${lineEnd}`
    return quietly(() => appendFile(file, text))
  })
  channels.handle('renderer->main:clearLogs', { argument: z.unknown() }, () =>
    quietly(async () => {
      await rm(folder, { recursive: true, force: true })
      // appendFile creates a missing file but not a missing folder.
      await mkdir(folder, { recursive: true })
    }),
  )
}

function ignore(): void {}
