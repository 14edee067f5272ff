/*
 * Runs the start script under conditions it cannot work with, and expects status 1 and a message
 * on stderr that names the cause.
 */
import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'

/**
 * Imported ahead of the script, this changes the version that the script reads, while the real
 * Node goes on running.
 */
const OLD_NODE =
  'data:text/javascript,Object.defineProperty(process.versions, "node", { value: "18.20.4" })'

test.skipIf(process.platform !== 'linux').each([
  ['without a display', [], {}, /no display.*xvfb-run npm start/s],
  ['on an old Node', ['--import', OLD_NODE], {}, /^Rideva needs Node 20.*This is Node 18\.20\.4/],
  [
    'with a folder for a browser',
    [],
    { DISPLAY: ':0', RIDEVA_BROWSER: import.meta.dirname },
    /^RIDEVA_BROWSER names .*, which cannot be run/,
  ],
])('a start %s says what is missing', (_case, options, env, message) => {
  // The environment is replaced, not extended, so a DISPLAY of the caller does not leak in.
  const { status, stderr } = spawnSync(process.execPath, [...options, 'scripts/start.js'], {
    env: { PATH: process.env.PATH, ...env },
    encoding: 'utf8',
    timeout: 20_000,
  })
  expect(stderr).toMatch(message)
  expect(status).toBe(1)
})
