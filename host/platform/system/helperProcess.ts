import { fork } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { unpacked } from '@host/disk/unpacked'

interface Answer {
  id: number
  result?: unknown
  error?: unknown
}

interface Waiting {
  resolve(result: unknown): void
  reject(reason: unknown): void
}

/** The calls that a process was answering when it ended are rejected with this. */
export class HelperEnded extends Error {}

/** Another call kept the process busy for too long: this one can be made again. */
export class HelperGivenUp extends Error {}

/** One run of a script that calls `answerCalls`: what crashes there does not take the host along. */
export class HelperProcess {
  /** Resolves once the process is gone, and with it its hold on any file. */
  readonly ended: Promise<void>
  private readonly waiting = new Map<number, Waiting>()
  private readonly child
  private lastId = 0

  constructor(script: URL, args: string[] = []) {
    this.child = fork(unpacked(fileURLToPath(script)), args, {
      // Without it, or with its fuse off, Electron's program would start the application again.
      env: { ...process.env, ELECTRON_RUN_AS_NODE: '1' },
      serialization: 'advanced',
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    })
    this.child.on('message', ({ id, result, error }: Answer) => {
      if (error === undefined) this.waiting.get(id)?.resolve(result)
      else this.waiting.get(id)?.reject(error)
      this.waiting.delete(id)
    })
    this.ended = new Promise((resolve) => {
      const end = (reason: string) => {
        for (const { reject } of this.waiting.values()) {
          reject(new HelperEnded(`The helper process has ended: ${reason}`))
        }
        this.waiting.clear()
        resolve()
      }
      this.child.on('error', (error) => end(error.message))
      this.child.on('exit', (code, signal) => end(String(signal ?? code)))
    })
    for (const handle of [this.child, this.child.channel]) handle?.unref()
  }

  get isBusy(): boolean {
    return this.waiting.size > 0
  }

  call(name: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++this.lastId
      this.waiting.set(id, { resolve, reject })
      this.child.send({ id, name, args }, (error) => {
        if (error) reject(new HelperEnded(error.message))
      })
    })
  }

  end(): void {
    this.child.kill('SIGKILL')
  }

  /** Ends it because of the call that has waited longest, and rejects the others with `HelperGivenUp`. */
  giveUp(): void {
    const [longest, ...others] = this.waiting.values()
    longest?.reject(new Error('The helper process took too long'))
    for (const { reject } of others) reject(new HelperGivenUp())
    this.end()
  }
}
