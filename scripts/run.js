import './nodeVersion.js'
import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const projectRoot = fileURLToPath(new URL('..', import.meta.url))

/** Ends this process if another has failed. One that the system ended could not say why. */
export function exitUnlessDone(command, status, signal) {
  if (signal) console.error(`${command} was ended by ${signal}. The memory may have run out.`)
  if (status !== 0) process.exit(status ?? 1)
}

/** Runs a program or a package's command in the project folder; a failure ends this process. */
export function run(command, args = [], env = {}) {
  const PATH = [join(projectRoot, 'node_modules/.bin'), process.env.PATH].join(delimiter)
  const { status, signal, error } = spawnSync(command, args, {
    cwd: projectRoot,
    stdio: 'inherit',
    // Package commands are batch files on Windows.
    shell: process.platform === 'win32',
    env: { ...process.env, PATH, ...env },
  })
  if (error?.code === 'ENOENT') console.error(`${command} is missing: npm start installs it.`)
  else if (error) console.error(`Could not run ${command}: ${error.message}`)
  exitUnlessDone(command, status, signal)
}

/** Ends this process where nothing can be written to a folder, or made in the project's. */
export function requireWritable(folder) {
  const path = existsSync(folder) ? folder : projectRoot
  try {
    accessSync(path, constants.W_OK)
  } catch {
    console.error(`${path} cannot be written to. Copy the project to a folder of your own.`)
    process.exit(1)
  }
}
