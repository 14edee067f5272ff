import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { samplePicture } from '@host/media/testing/samples'
import { expect, test as base } from '@playwright/test'
import type { PickedFilesResult } from '@shared/channels/files'
import { reducedPictureAddress } from '@shared/fileAddresses'
import typescript from 'typescript'
import { Installation, projectRoot } from '../harness/installation'

/** A copy of the built host that finds the stand-in where its packages are. */
function installHost(folder: string): string {
  const modules = join(folder, 'node_modules')
  mkdirSync(join(modules, 'electron'), { recursive: true })
  for (const name of readdirSync(join(projectRoot, 'node_modules'))) {
    // The folder `electron` exists by now, so a link of that name would fail.
    if (name !== 'electron')
      symlinkSync(join(projectRoot, 'node_modules', name), join(modules, name))
  }
  const source = readFileSync(join(import.meta.dirname, 'fakeElectron.ts'), 'utf8')
  const { ModuleKind, ScriptTarget, transpile } = typescript
  const options = { module: ModuleKind.ES2022, target: ScriptTarget.ES2022 }
  writeFileSync(join(modules, 'electron/index.js'), transpile(source, options))
  // Makes Node read the file above as an ES module, since transpiling to ES2022 keeps its `import`
  // and `export` statements.
  writeFileSync(join(modules, 'electron/package.json'), '{ "type": "module" }')

  cpSync(join(projectRoot, '.output'), join(folder, '.output'), { recursive: true })
  writeFileSync(join(folder, 'package.json'), '{ "type": "module" }')
  return join(folder, '.output/host/electronMain.js')
}

/** The host and the processes that it has started, on Linux. */
async function processesOf({ pid }: ChildProcess): Promise<string[]> {
  if (process.platform !== 'linux') return []
  const started = await readFile(`/proc/${pid}/task/${pid}/children`, 'utf8')
  return [String(pid), ...started.trim().split(' ')]
}

/** The files that a process has loaded; none once it has ended. */
const loadedBy = (id: string) => readFile(`/proc/${id}/maps`, 'utf8').catch(() => '')

interface Fixtures {
  installation: Installation
  /** Starts the host; whatever becomes of the test, it ends with it. */
  start: () => ChildProcess
}

const test = base.extend<Fixtures>({
  installation: async ({}, use) => {
    const installation = await Installation.create({})
    await use(installation)
    await installation.remove()
  },
  // Building on `installation` settles the order at the end: the hosts are killed before their
  // folder is removed.
  start: async ({ installation }, use) => {
    const script = installHost(join(installation.files, 'app'))
    const hosts: ChildProcess[] = []
    await use(() => {
      const host = fork(script, { env: installation.environment(), silent: true })
      hosts.push(host)
      return host
    })
    for (const host of hosts) host.kill()
  },
})

test('the build for installers starts, serves a page and a photo, quits, and tells of a crash', async ({
  installation,
  start,
}) => {
  const host = start()
  let output = ''
  for (const stream of [host.stdout, host.stderr]) stream?.on('data', (chunk) => (output += chunk))
  // Listened for from the start, as `once` misses an exit that came before it.
  const ended = once(host, 'exit')
  const reply = async () => {
    // An exit yields its code or null here, not an object, so a host that died early shows its
    // output in the failed expectation.
    const [message] = await Promise.race([once(host, 'message'), ended])
    return typeof message === 'object' && message ? message : { output }
  }
  async function ask<Answer>(...command: unknown[]): Promise<Answer> {
    host.send(command)
    return (await reply()).answer
  }

  expect(await reply()).toEqual({ loaded: 'rideva-assets://frontend/' })
  expect(await ask('serve', 'rideva-assets://frontend/')).toMatchObject({ status: 200 })

  const photo = join(installation.files, 'lake.jpg')
  writeFileSync(photo, await samplePicture(1200, 900).jpeg().toBuffer())
  const request = { filePaths: [photo], filesCount: 0 }
  const picked = await ask<{ result: PickedFilesResult }>(
    'invoke',
    'renderer->main:pickedFiles',
    request,
  )
  const [address = ''] = picked.result.filePaths
  const whole = await ask<{ size: number }>('serve', address)
  const tile = await ask<{ size: number }>('serve', reducedPictureAddress(address, 'small'))
  expect(tile.size).toBeLessThan(whole.size)

  // Read after the picture was served, so that libraries loaded for it count. In the pattern the
  // `s` flag lets the dot cross lines: `vips` anywhere fails, and asking for `node` keeps an empty
  // text from passing.
  const processes = await processesOf(host)
  // The GLib of a native picture library collides with the one that Electron's program loads.
  for (const id of processes) expect(await loadedBy(id)).toMatch(/^(?!.*vips).*node/s)

  // Sent without `ask`, since the exit is awaited here and not an answer.
  host.send(['quit'])
  expect(await ended, output).toEqual([0, null])
  // Polled, because a child process may outlive the host for a moment.
  for (const id of processes) await expect.poll(() => loadedBy(id)).toBe('')

  const crashing = start()
  const errors = text(crashing.stderr!)
  // The message tells that a window exists; without one the command `crash` does nothing.
  await once(crashing, 'message')
  crashing.send(['crash'])
  expect(await once(crashing, 'exit')).toEqual([1, null])
  expect(await errors).toContain('The window has crashed')
})
