import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { chmod, mkdir, mkdtemp, rm, symlink } from 'node:fs/promises'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { json, text } from 'node:stream/consumers'
import { setTimeout as delay } from 'node:timers/promises'
import { z } from 'zod'
import { withScratchFolder } from '../../disk/scratchFolder'

const LONGEST_SOCKET_PATH = 100

const ENDING = 'ending'

function socketPath(userDataFolder: string): string {
  if (process.platform !== 'win32') return join(userDataFolder, 'instance.sock')
  const digest = createHash('sha256').update(userDataFolder).digest('hex')
  return `\\\\.\\pipe\\rideva-${digest.slice(0, 24)}`
}

/**
 * Lends a path that is short enough for a socket. It leads to the same place: anywhere else, others
 * could take the socket's name first.
 */
async function withShortPath<T>(path: string, use: (path: string) => Promise<T>): Promise<T> {
  if (Buffer.byteLength(path) <= LONGEST_SOCKET_PATH) return use(path)
  const folder = await mkdtemp(join(tmpdir(), 'rideva-'))
  try {
    const link = join(folder, 'to')
    await symlink(dirname(path), link)
    return await use(join(link, basename(path)))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

async function canListen(server: Server, path: string): Promise<boolean> {
  try {
    await once(server.listen(path), 'listening')
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return false
    throw error
  }
}

/** The error of a socket seldom tells why it could not be made. */
async function explainRefusal(error: Error, userDataFolder: string): Promise<never> {
  // There it is a pipe, which lies on no disk.
  if (process.platform === 'win32') throw error
  await withScratchFolder(userDataFolder, async () => {})
  throw new Error(
    `${userDataFolder} lies on a disk that cannot hold a journal, such as one formatted with FAT or exFAT. ` +
      `(${error.message})`,
  )
}

type Answer = 'taken' | 'ended' | 'nobody'

/** A holder that is ending says so, and the connection lasts as long as its process. */
async function handOver(path: string, args: string[]): Promise<Answer> {
  try {
    const socket = connect(path).end(JSON.stringify(args))
    socket.once('data', () => console.log('Waiting for the last run to end'))
    return (await text(socket)) === ENDING ? 'ended' : 'taken'
  } catch {
    return 'nobody'
  }
}

const TURN_LASTS_MS = 5000

/** One start after the other, unless one has crashed in its turn. */
async function inTurn<T>(folder: string, step: () => Promise<T>): Promise<T> {
  const takesTurn = () =>
    mkdir(folder).then(
      () => true,
      (error: NodeJS.ErrnoException) => error.code !== 'EEXIST',
    )
  for (let waited = 0; waited < TURN_LASTS_MS && !(await takesTurn()); waited += 20) await delay(20)
  try {
    return await step()
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

/**
 * Takes the lock of a user-data folder, or hands `args` to its holder and answers false. Waits for a
 * holder that no longer takes them.
 */
export async function requestSingleInstance(
  userDataFolder: string,
  args: string[],
  takeLaunch: (args: string[]) => boolean,
): Promise<boolean> {
  const path = socketPath(userDataFolder)
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    json(socket.iterator({ destroyOnReturn: false }))
      .then((received) => {
        if (takeLaunch(z.array(z.string()).parse(received))) socket.end()
        else socket.write(ENDING)
      })
      .catch((error) => {
        console.error(error)
        socket.destroy()
      })
  })

  async function request(): Promise<Answer | 'granted'> {
    const isGranted = await withShortPath(path, (short) => canListen(server, short)).catch(
      (error: Error) => explainRefusal(error, userDataFolder),
    )
    if (isGranted) return 'granted'
    const answer = await withShortPath(path, (short) => handOver(short, args))
    // A process that has crashed leaves its socket behind.
    if (answer === 'nobody') await rm(path, { force: true })
    return answer
  }

  let answer: Awaited<ReturnType<typeof request>>
  do {
    // Otherwise the socket that is removed could by now be that of another start.
    answer = await inTurn(join(userDataFolder, 'instance.turn'), request)
  } while (answer === 'nobody' || answer === 'ended')
  if (answer === 'taken') return false
  if (process.platform === 'win32') return true
  // File managers stumble over it when they copy the folder.
  process.once('exit', () => {
    try {
      rmSync(path, { force: true })
    } catch (error) {
      // On a disk that has turned read-only. Thrown, it would keep the process from ending.
      console.error(error)
    }
  })
  await chmod(path, 0o600)
  return true
}
