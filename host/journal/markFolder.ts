import { randomUUID } from 'node:crypto'
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

const MARK = 'started-'

/**
 * Each start gives the folder's only mark a new name. Whatever folder is copied over this one, a backup
 * or another computer's, brings its own mark, and then there are two.
 */
export async function markFolder(folder: string, onMixed: () => Promise<void>): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const marks = (await readdir(folder)).filter((name) => name.startsWith(MARK))
  if (marks.length > 1) await onMixed()
  const [last, ...others] = marks
  const mark = join(folder, MARK + randomUUID())
  try {
    for (const other of others) await rm(join(folder, other))
    if (last) await rename(join(folder, last), mark)
    else await writeFile(mark, '')
  } catch (error) {
    // The journal can still be read. The window hears of it when the copy cannot follow.
    console.warn('The journal folder could not be marked:', error)
  }
}
