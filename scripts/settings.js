import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
// Named, a function that an old Node lacks would fail before its version is checked.
import util from 'node:util'
import { projectRoot } from './run.js'

function readEnvFile(name) {
  const path = join(projectRoot, name)
  return existsSync(path) ? util.parseEnv(readFileSync(path, 'utf8')) : {}
}

/** The settings that `.env.example` lists, with their values from the environment or `.env`. */
export function buildSettings() {
  const given = { ...readEnvFile('.env'), ...process.env }
  const names = Object.keys(readEnvFile('.env.example'))
  return Object.fromEntries(names.map((name) => [name, given[name] ?? '']))
}
