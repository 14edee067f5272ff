import { createHash } from 'node:crypto'
import { existsSync, lstatSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { projectRoot, run } from './run.js'

const modules = join(projectRoot, 'node_modules')
const stamp = join(modules, '.installed-lock')

/** Installs the packages unless they already match the lock file. */
export function installPackages() {
  // A linked folder belongs to another checkout, which `npm ci` would empty.
  if (lstatSync(modules, { throwIfNoEntry: false })?.isSymbolicLink()) return

  const lock = readFileSync(join(projectRoot, 'package-lock.json'))
  const digest = createHash('sha256').update(lock).digest('hex')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === digest) return

  console.log('Installing packages')
  run('npm', ['ci', '--include=dev', '--loglevel=error'])
  writeFileSync(stamp, digest)
}
