import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { projectRoot } from './run.js'

const digest = createHash('sha256').update(`${process.getuid?.()} ${projectRoot}`).digest('hex')
const name = `rideva-${digest.slice(0, 16)}`
const path = process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name)

/** Answers whether `path` was free. */
async function listens(server) {
  try {
    await once(server.listen(path), 'listening')
    return true
  } catch (error) {
    if (error.code === 'EADDRINUSE') return false
    throw error
  }
}

/** A process that was killed leaves its socket behind. */
async function removeIfAbandoned() {
  const other = connect(path)
  try {
    await once(other, 'connect')
  } catch (error) {
    if (error.code === 'ECONNREFUSED') rmSync(path, { force: true })
  }
  other.destroy()
}

/**
 * Waits until nobody else installs or builds in this folder, since two would empty it for each other.
 * The turn lasts until `close()`, or until this process ends, however that happens.
 */
export async function takeTurn() {
  const turn = createServer((socket) => socket.destroy())
  for (let attempt = 0; !(await listens(turn)); attempt++) {
    if (attempt === 1) console.log('Waiting for another start to install or build')
    await removeIfAbandoned()
    await delay(100)
  }
  process.once('exit', () => turn.close())
  return turn
}
