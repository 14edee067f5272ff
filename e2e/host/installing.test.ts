/*
 * Runs the install script in a temporary project whose folder comes first on PATH, so that a shell
 * script named npm is found there. Each test writes that script with npmDoes before install starts
 * a process, then reads the output, the exit and the files left behind.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test } from 'vitest'

let project: string
const inProject = (name: string) => join(project, name)

beforeEach(() => {
  // The blank and the umlaut put such paths to the test as well.
  project = mkdtempSync(join(tmpdir(), 'Neue Bücher '))
  cpSync('scripts', inProject('scripts'), { recursive: true })
  writeFileSync(inProject('package.json'), '{ "type": "module" }')
  writeFileSync(inProject('package-lock.json'), '{}')
})
afterEach(() => rmSync(project, { recursive: true, force: true }))

/** What stands in for `npm ci`. */
function npmDoes(commands: string) {
  writeFileSync(inProject('npm'), `#!/bin/sh\nmkdir -p node_modules\n${commands}\n`, {
    mode: 0o755,
  })
}

function install() {
  const script = "import('./scripts/install.js').then((module) => module.installPackages())"
  const env = { ...process.env, PATH: project + delimiter + process.env.PATH }
  return spawn(process.execPath, ['-e', script], { cwd: project, env })
}

test.skipIf(process.platform === 'win32')(
  'packages that a full disk cut short do not count as installed',
  async () => {
    // The last command is an echo, so npm ends with 0 here. Only the warning on stderr tells that
    // files are missing.
    npmDoes("echo 'npm warn tar TAR_ENTRY_ERROR ENOSPC: no space left on device, write' >&2")
    const failing = install()
    expect(await text(failing.stderr)).toMatch('no space left on device')
    expect(existsSync(inProject('node_modules/.installed-lock'))).toBe(false)

    npmDoes('echo fetched')
    expect(await text(install().stdout)).toMatch('fetched')
    // The run before left its mark, so npm is not called again and nothing is printed.
    expect(await text(install().stdout)).toBe('')
  },
)

test.skipIf(process.platform === 'win32')(
  'an installation that the system ended says so',
  async () => {
    npmDoes('kill -9 $$')
    const failing = install()
    expect(await text(failing.stderr)).toMatch('npm was ended by SIGKILL')
    expect(existsSync(inProject('node_modules/.installed-lock'))).toBe(false)
  },
)

test.skipIf(process.platform === 'win32')('two starts install once', async () => {
  // Holds npm until the file finish appears, so the two starts overlap. The check for node_modules
  // ends the loop if the project is removed first.
  npmDoes('echo run >> runs; while [ -d node_modules ] && [ ! -e finish ]; do sleep 0.1; done')
  const starts = [install(), install()]
  const ends = starts.map((start) => once(start, 'exit'))
  const waits = starts.map(async ({ stdout }) => {
    for await (const chunk of stdout) if (/Waiting for another start/.test(String(chunk))) return
    throw new Error('It did not wait')
  })
  // Either start may come first, so it is enough that one of them waits.
  await Promise.any(waits)
  writeFileSync(inProject('finish'), '')
  expect(await Promise.all(ends)).toEqual([
    [0, null],
    [0, null],
  ])
  expect(readFileSync(inProject('runs'), 'utf8')).toBe('run\n')
})
