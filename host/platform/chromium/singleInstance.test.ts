/*
 * Runs the single-instance lock against real sockets in temporary folders. The first test leaves a
 * dead socket behind, lets four starts compete for it, and compares who was granted the lock with
 * whose arguments were handed over. The second replaces `listen` with a failing one and expects an
 * error that explains the folder's disk.
 */
import { once } from 'node:events'
import { mkdtempSync, renameSync, rmSync } from 'node:fs'
import { createServer, Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { requestSingleInstance } from './singleInstance'

const STARTS = ['one', 'two', 'three', 'four']

/** An installation as a crash has left it. */
async function crashedInstallation(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'rideva-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const socket = join(folder, 'instance.sock')
  const crashed = createServer().listen(socket)
  await once(crashed, 'listening')
  // Closing a server deletes the socket file at its path, so the file steps aside meanwhile.
  // Renamed back, it is a socket on which nobody listens, as after a crash.
  renameSync(socket, `${socket}.kept`)
  crashed.close()
  renameSync(`${socket}.kept`, socket)
  return folder
}

test.skipIf(process.platform === 'win32')(
  'of several starts at once after a crash, one gets the lock, and the others reach it',
  async () => {
    for (let round = 0; round < 10; round++) {
      const folder = await crashedInstallation()
      const handed: string[] = []
      const granted = await Promise.all(
        STARTS.map(async (name, index) => {
          // Round 0 starts all four at once, round 3 after 0, 3, 6 and 9 ms, so that they meet at
          // different steps.
          await delay(index * (round % 4))
          // `push` gives the new length, so the holder accepts each launch it is handed.
          return requestSingleInstance(folder, [name], ([other]) => handed.push(other!) > 0)
        }),
      )
      expect(granted.filter(Boolean)).toHaveLength(1)
      expect(handed.sort()).toEqual(STARTS.filter((_, index) => !granted[index]).sort())
    }
  },
)

test.skipIf(process.platform === 'win32')(
  'a folder on a disk that holds files but no sockets is refused with the reason',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'rideva-'))
    const listen = vi.spyOn(Server.prototype, 'listen').mockImplementation(function (this: Server) {
      const error = new Error('listen EPERM: operation not permitted')
      process.nextTick(() => this.emit('error', Object.assign(error, { code: 'EPERM' })))
      return this
    })
    onTestFinished(() => {
      listen.mockRestore()
      rmSync(folder, { recursive: true })
    })
    await expect(requestSingleInstance(folder, [], () => true)).rejects.toThrow(
      `${folder} lies on a disk that cannot hold a journal`,
    )
  },
)
