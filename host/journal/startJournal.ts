import { join } from 'node:path'
import type { HostContext } from '@host/app/context'
import { z } from 'zod'
import { JournalCopies } from './journalCopies'

export async function startJournal(context: HostContext): Promise<void> {
  const { databaseFolder } = context.platform.app
  const { origin } = context.platform.web
  const folder = join(context.userDataFolder, 'journalCopies')
  const copies = new JournalCopies(databaseFolder, origin, folder)

  let restored = await copies.settle()
  context.onPageLoad(() => {
    if (restored) context.post('main->renderer:journalRestored', restored)
    restored = null
  })
  context.channels.handle(
    'renderer->main:isJournalLost',
    { argument: z.void(), failure: false },
    () => copies.isJournalLost(),
  )
  context.onQuit(() => copies.renew())
  context.onReset(() => copies.delete())
}
