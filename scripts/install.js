import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, lstatSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { exitUnlessDone, projectRoot, requireWritable } from './run.js'
import { takeTurn } from './turn.js'

const modules = join(projectRoot, 'node_modules')
const stamp = join(modules, '.installed-lock')

/** What npm could not unpack, as on a full disk, is only a warning to it. */
const UNPACKING_FAILED = /^npm warn tar TAR_ENTRY_ERROR (.*)/

async function runNpm() {
  const npm = spawn('npm', ['ci', '--include=dev', '--loglevel=warn'], {
    cwd: projectRoot,
    stdio: ['inherit', 'inherit', 'pipe'],
    shell: process.platform === 'win32',
  })
  // Left to itself, it would go on for minutes after Ctrl+C, and then empty the folder.
  const end = () => {
    npm.kill('SIGKILL')
    process.exit(1)
  }
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP']
  for (const signal of signals) process.once(signal, end)

  const closed = once(npm, 'close')
  for await (const line of createInterface({ input: npm.stderr })) {
    const failure = UNPACKING_FAILED.exec(line)
    if (failure) {
      console.error(`The packages cannot be unpacked: ${failure[1]}`)
      end()
    }
    if (!line.startsWith('npm warn')) console.error(line)
  }
  const [status, endedBy] = await closed
  for (const signal of signals) process.off(signal, end)
  exitUnlessDone('npm', status, endedBy)
}

/** Installs the packages unless they already match the lock file. */
export async function installPackages() {
  // A linked folder belongs to another checkout, which `npm ci` would empty.
  if (lstatSync(modules, { throwIfNoEntry: false })?.isSymbolicLink()) return

  const lock = readFileSync(join(projectRoot, 'package-lock.json'))
  const digest = createHash('sha256').update(lock).digest('hex')
  const isDone = () => existsSync(stamp) && readFileSync(stamp, 'utf8') === digest
  if (isDone()) return

  requireWritable(modules)
  const turn = await takeTurn()
  if (!isDone()) {
    console.log('Installing packages')
    rmSync(stamp, { force: true })
    await runNpm()
    writeFileSync(stamp, digest)
  }
  turn.close()
}
