import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { chmod, rm } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { z } from 'zod'

const LONGEST_SOCKET_PATH = 100

function socketPath(userDataFolder: string): string {
  const name = `rideva-${createHash('sha256').update(userDataFolder).digest('hex').slice(0, 24)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const inside = join(userDataFolder, 'instance.sock')
  return Buffer.byteLength(inside) <= LONGEST_SOCKET_PATH ? inside : join(tmpdir(), name)
}

async function handOver(path: string, args: string[]): Promise<boolean> {
  try {
    await once(connect(path).end(JSON.stringify(args)), 'finish')
    return true
  } catch {
    return false
  }
}

/** Takes the lock of a user-data folder, or hands `args` to its holder and answers false. */
export async function requestSingleInstance(
  userDataFolder: string,
  args: string[],
  onSecondLaunch: (args: string[]) => void,
): Promise<boolean> {
  const path = socketPath(userDataFolder)
  const server = createServer((socket) => {
    json(socket)
      .then((received) => onSecondLaunch(z.array(z.string()).parse(received)))
      .catch(console.error)
  })

  try {
    await once(server.listen(path), 'listening')
  } catch {
    if (await handOver(path, args)) return false
    // Nobody listens: a crash left the socket behind.
    await rm(path, { force: true })
    await once(server.listen(path), 'listening')
  }
  if (process.platform !== 'win32') await chmod(path, 0o600)
  return true
}
