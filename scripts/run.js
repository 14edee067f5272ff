import './nodeVersion.js'
import { spawnSync } from 'node:child_process'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const projectRoot = fileURLToPath(new URL('..', import.meta.url))

/** Runs a program or a package's command in the project folder; a failure ends this process. */
export function run(command, args = [], env = {}) {
  const PATH = [join(projectRoot, 'node_modules/.bin'), process.env.PATH].join(delimiter)
  const { status, error } = spawnSync(command, args, {
    cwd: projectRoot,
    stdio: 'inherit',
    // Package commands are batch files on Windows.
    shell: process.platform === 'win32',
    env: { ...process.env, PATH, ...env },
  })
  if (error) console.error(`Could not run ${command}: ${error.message}`)
  if (status !== 0) process.exit(status ?? 1)
}
