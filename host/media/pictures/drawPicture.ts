import { fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { unpacked } from '@host/disk/unpacked'
import type { Drawings } from './pictureProcess.js'

const IDLE_LIMIT_MS = 5 * 60_000

interface Answer {
  id: number
  picture?: Buffer
  error?: Error
}

interface Waiting {
  resolve(picture: Buffer): void
  reject(reason: unknown): void
}

/** One run of the script beside this one. Its end fails only the pictures that it was drawing. */
class PictureProcess {
  private readonly waiting = new Map<number, Waiting>()
  private lastId = 0
  private readonly child = fork(
    unpacked(fileURLToPath(new URL('./pictureProcess.js', import.meta.url))),
    {
      // Without it, or with its fuse off, Electron's program would start the application again.
      env: { ...process.env, ELECTRON_RUN_AS_NODE: '1' },
      serialization: 'advanced',
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    },
  )
  // The library gives no memory back.
  private readonly idle = setTimeout(() => {
    if (this.waiting.size === 0) this.end('idle')
  }, IDLE_LIMIT_MS)

  constructor() {
    this.child.on('message', ({ id, picture, error }: Answer) => {
      if (picture) this.waiting.get(id)?.resolve(picture)
      else this.waiting.get(id)?.reject(error)
      this.waiting.delete(id)
      this.idle.refresh()
    })
    this.child.on('error', (error) => this.end(error.message))
    this.child.on('exit', (code, signal) => this.end(String(signal ?? code)))
    for (const handle of [this.child, this.child.channel, this.idle]) handle?.unref()
  }

  draw(drawing: string, args: unknown[]): Promise<Buffer> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId
      this.waiting.set(id, { resolve, reject })
      this.child.send({ id, drawing, args })
    })
  }

  end(reason: string): void {
    if (current === this) current = undefined
    this.child.kill('SIGKILL')
    const error = new Error(`The picture process has ended: ${reason}`)
    for (const { reject } of this.waiting.values()) reject(error)
    this.waiting.clear()
  }
}

let current: PictureProcess | undefined
process.on('exit', () => current?.end('quitting'))

/**
 * Draws in a process of its own, which starts with the first picture: a malicious one may crash the
 * library, and the library's threads may hold up an exit.
 */
export async function drawPicture<Drawing extends keyof Drawings>(
  drawing: Drawing,
  ...args: Parameters<Drawings[Drawing]>
): Promise<Buffer> {
  current ??= new PictureProcess()
  return current.draw(drawing, args)
}
