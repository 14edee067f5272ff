import { constants, type Stats } from 'node:fs'
import { copyFile, link, mkdir, readFile, stat, utimes } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { flush } from '../disk/writeAtomically'

/** The database's tables and the long texts. The browser adds to the other files. */
const WRITTEN_ONCE = /\.ldb$|\.sst$|\.blob[/\\]/

/** Whether two files pass for the same without being read. A copy keeps its time. */
const looksSame = (one: Stats, other: Stats) =>
  one.size === other.size && Math.abs(one.mtimeMs - other.mtimeMs) < 1

async function linkIfSame(earlier: string, source: string, target: string): Promise<boolean> {
  try {
    const [before, now] = await Promise.all([stat(earlier), stat(source)])
    // What a crash left linked to the source would share its damage for ever.
    const isCopy = earlier === source || before.ino !== now.ino
    if (!isCopy || !looksSame(before, now)) return false
    await link(earlier, target)
    return true
  } catch {
    // There is no such file, or the disk's format has no links.
    return false
  }
}

async function share(name: string, earlier: string[], source: string, target: string) {
  for (const folder of earlier) {
    if (await linkIfSame(join(folder, name), source, target)) return true
  }
  return false
}

/** Copies files with their times. Those written once are shared with the `earlier` folders. */
export async function copyFiles(
  names: string[],
  from: string,
  to: string,
  earlier: string[] = [],
): Promise<void> {
  const copied: string[] = []
  for (const name of names) {
    const [source, target] = [join(from, name), join(to, name)]
    await mkdir(dirname(target), { recursive: true, mode: 0o700 })
    if (WRITTEN_ONCE.test(name) && (await share(name, earlier, source, target))) continue
    const { atime, mtime } = await stat(source)
    await copyFile(source, target, constants.COPYFILE_FICLONE)
    await utimes(target, atime, mtime)
    copied.push(target)
  }
  await Promise.all(copied.map((path) => flush(path)))
}

/** Whether a file still begins with what its copy holds. */
export async function continuesCopy(file: string, copy: string): Promise<boolean> {
  if (looksSame(await stat(file), await stat(copy))) return true
  const [now, then] = await Promise.all([readFile(file), readFile(copy)])
  return now.subarray(0, then.length).equals(then)
}
