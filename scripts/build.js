// Builds the named targets, or all of them, skipping those whose inputs have not changed.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { projectRoot, requireWritable, run } from './run.js'
import { buildSettings } from './settings.js'
import { takeTurn } from './turn.js'

const COMMON_INPUTS = ['shared', 'i18n', 'vite.config.ts', 'package-lock.json']
const TARGETS = ['host', 'window', 'ziduruve3']
const output = join(projectRoot, '.output')

const holds = (path, text) => existsSync(path) && readFileSync(path, 'utf8') === text

function* filesUnder(path) {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (stats?.isFile()) yield `${path} ${stats.size} ${stats.mtimeMs}`
  if (!stats?.isDirectory()) return
  for (const name of readdirSync(path)) {
    if (name !== '.cache' && !name.endsWith('.test.ts')) yield* filesUnder(join(path, name))
  }
}

function fingerprint(target) {
  const files = [target, ...COMMON_INPUTS].flatMap((input) => [
    ...filesUnder(join(projectRoot, input)),
  ])
  return createHash('sha256').update(files.join('\n')).digest('hex')
}

function build(target) {
  const stamp = join(output, `${target}.stamp`)
  const current = fingerprint(target)
  if (holds(stamp, current)) return

  requireWritable(output)
  console.log(`Building ${target}`)
  rmSync(stamp, { force: true })
  if (target === 'window') rmSync(join(output, 'public/assets'), { recursive: true, force: true })
  run('vite', ['build', '--logLevel', 'warn'], { BUILD_TARGET: target })
  writeFileSync(stamp, current)
}

const turn = await takeTurn()
if (!existsSync(output)) requireWritable(projectRoot)
// The host reads these at launch, so a changed setting needs no rebuild.
mkdirSync(output, { recursive: true })
const settingsFile = join(output, 'settings.json')
const settings = JSON.stringify(buildSettings(), null, 2)
// A finished build also starts for a user who may not write to it.
if (!holds(settingsFile, settings)) writeFileSync(settingsFile, settings)

const requested = process.argv.slice(2)
for (const target of requested.length > 0 ? requested : TARGETS) build(target)
turn.close()
