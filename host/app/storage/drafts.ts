import { rename } from 'node:fs/promises'
import { join } from 'node:path'
import { DRAFT_NAMES, type DraftName } from '@shared/channels/app'
import { z } from 'zod'
import type { HostContext } from '../context'
import { SealedFile } from './sealedFile'

/** Also holds the new files of the open entry. */
const DRAFT_FOLDER = 'draftFiles'

/** Keeps what is being written, whatever happens to the window. */
export function registerDraftChannels(context: HostContext): void {
  const { channels, secrets, userDataFolder } = context
  const files = new Map(
    DRAFT_NAMES.map((name) => {
      const path = join(userDataFolder, DRAFT_FOLDER, `${name}.bin`)
      return [name, new SealedFile(path, secrets.encryptionKey)] as const
    }),
  )
  const latest = new Map<DraftName, string | null>()
  const settled = async () => {
    for (const file of files.values()) await file.settled()
  }

  /** The page on which a reset was asked for still shows what was written there. */
  let isClosed = false
  context.onPageLoad(() => (isClosed = false))
  context.onReset(async () => {
    isClosed = true
    for (const file of files.values()) await file.write(() => null)
  })
  context.onQuit(settled)

  const name = z.enum(DRAFT_NAMES)
  channels.handle(
    'renderer->main:keepDraft',
    { argument: z.object({ name, text: z.string().nullable() }) },
    async ({ name, text }) => {
      if (isClosed) return
      latest.set(name, text)
      await files.get(name)?.write(() => latest.get(name) ?? null)
    },
  )
  channels.handle('renderer->main:retrieveDraft', { argument: name }, async (name) => {
    const file = files.get(name)
    try {
      return (await file?.read()) ?? null
    } catch (error) {
      // The next draft must not replace what someone may still be able to read.
      if (file) await rename(file.path, `${file.path}.${Date.now()}.damaged`)
      throw error
    }
  })
}
