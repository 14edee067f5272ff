/*
 * Runs the built host as a child process and gathers what it prints. `start` polls for the file in
 * which the browser names its debugging port, and turns it into an endpoint to connect to. The
 * constructor alone does not wait, which suits a process that is expected to end by itself.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { projectRoot, type Installation } from './installation'

/** One run of the built host. */
export class HostProcess {
  /** All that it has printed. */
  output = ''
  /** Resolves with the exit code; null when it was killed. */
  readonly exited: Promise<number | null>
  private readonly child: ChildProcess

  constructor(installation: Installation, args: string[] = []) {
    const script = join(projectRoot, '.output/host/main.js')
    // With an empty launcher the command is Node itself; otherwise the launcher's first word is,
    // and Node with the script becomes its arguments.
    const [command = '', ...rest] = [...installation.launcher, process.execPath, script, ...args]
    const child = spawn(command, rest, { env: installation.environment() })
    for (const stream of [child.stdout, child.stderr]) {
      stream.on('data', (chunk) => (this.output += chunk))
    }
    // Without this, a test process that exits early would leave the host running. The listener is
    // taken off again once the child has closed.
    const stop = () => child.kill()
    process.on('exit', stop)
    // Unlike `exit`, `close` comes after the output streams have ended, so `output` is complete by
    // then.
    this.exited = new Promise((resolve) => child.on('close', resolve))
    void this.exited.then(() => process.off('exit', stop))
    this.child = child
  }

  /** Starts the host and waits for its browser's DevTools port. */
  static async start(installation: Installation, args: string[]) {
    const portFile = join(installation.userData, 'browser', 'DevToolsActivePort')
    // A file left by an earlier run would name a port that is gone, so it is removed before the
    // spawn.
    await rm(portFile, { force: true })
    const host = new HostProcess(installation, args)
    while (host.isRunning) {
      const [port, path] = (await readFile(portFile, 'utf8').catch(() => '')).split('\n')
      // The port is on the first line and the path on the second. While the file is missing or has
      // no second line, `path` is empty and the loop goes on.
      if (path) return { host, endpoint: `ws://127.0.0.1:${port}${path}` }
      await delay(20)
    }
    await host.exited
    throw new Error(`The host ended before its window opened:\n${host.output}`)
  }

  get pid(): number | undefined {
    return this.child.pid
  }

  get isRunning(): boolean {
    // After a kill by signal `exitCode` stays null, and only `signalCode` tells of the end.
    return this.child.exitCode === null && this.child.signalCode === null
  }

  stop(signal: NodeJS.Signals): Promise<number | null> {
    this.child.kill(signal)
    return this.exited
  }
}
