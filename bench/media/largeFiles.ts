import { randomBytes } from 'node:crypto'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { launchApp, type App } from '../../e2e/harness/app'

export const MEGABYTE = 1024 * 1024

export async function writeRandomFile(folder: string, megabytes: number): Promise<string> {
  const path = join(folder, 'video.mp4')
  await writeFile(path, Array<Buffer>(megabytes).fill(randomBytes(MEGABYTE)))
  return path
}

/** Picks the file, and gives the step that saving an entry then takes to store it. */
export async function pickForStoring(app: App, path: string, name: string) {
  const picked = await app.invoke('renderer->main:pickedFiles', {
    filePaths: [path],
    filesCount: 0,
  })
  const request = JSON.stringify({
    baseFolder: 'userData',
    prefixes: ['mediaFilesV1', 'default'],
    name,
    newPath: picked.filePaths[0],
  })
  return async () => {
    const stored = await app.invoke('renderer->main:moveFromEditorToIncomingPersistedFile', request)
    if (!stored) throw new Error('The file was not stored')
  }
}

/** The most memory, in megabytes, that a fresh host holds through `work`. Linux only. */
export async function peakHostMemory(work: (app: App) => Promise<void>): Promise<number> {
  const app = await launchApp()
  try {
    await work(app)
    const status = await readFile(`/proc/${app.host.pid}/status`, 'utf8')
    return Number(/VmHWM:\s*(\d+) kB/.exec(status)?.[1]) / 1024
  } finally {
    await app.dispose()
  }
}
