import type { HostContext } from './app/context'
import { startFiles } from './files/startFiles'
import { startImport } from './import/startImport'
import { startJournal } from './journal/startJournal'
import { startMedia } from './media/startMedia'

/** The host's features beyond the application itself, started in this order before any window. */
export const features: ((context: HostContext) => void | Promise<void>)[] = [
  startMedia,
  startFiles,
  startImport,
  startJournal,
]
