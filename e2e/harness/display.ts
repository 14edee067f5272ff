import { execFile, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { promisify } from 'node:util'

/** A screen of the test's own, for what only a real window and real keys can show. */
export interface Display {
  name: string
  /** The id of the window of this title, once it shows. */
  findWindow(title: string): Promise<string>
  /** Keys are named as in "ctrl+shift+i". */
  press(window: string, keys: string): Promise<void>
  close(): void
}

export function canOpenDisplay(): boolean {
  try {
    for (const program of ['Xvfb', 'xdotool']) execFileSync('which', [program])
    return true
  } catch {
    return false
  }
}

export async function openDisplay(): Promise<Display> {
  const screen = ['-displayfd', '3', '-screen', '0', '1400x1000x24', '-nolisten', 'tcp']
  const server = spawn('Xvfb', screen, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] })
  const [number] = await once(server.stdio[3]!, 'data')
  const name = `:${String(number).trim()}`
  const xdotool = (...args: string[]) =>
    promisify(execFile)('xdotool', args, { env: { ...process.env, DISPLAY: name } })
  return {
    name,
    async findWindow(title) {
      const search = ['search', '--sync', '--onlyvisible', '--name', `^${title}$`]
      let id = ''
      // Another window that closes meanwhile ends the search.
      while (!id)
        id = await xdotool(...search).then(
          ({ stdout }) => stdout.trim(),
          () => '',
        )
      return id
    },
    async press(window, keys) {
      await xdotool('windowfocus', '--sync', window, 'key', '--clearmodifiers', keys)
    },
    close: () => void server.kill(),
  }
}
