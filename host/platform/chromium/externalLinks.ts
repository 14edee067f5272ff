import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { operatingSystem } from '../system/installation'

const RETURN_MS = 10_000

const handedOut = new Set<string>()

export async function openExternal(url: string): Promise<void> {
  handedOut.add(url)
  setTimeout(() => handedOut.delete(url), RETURN_MS).unref()
  const [command = '', ...args] = {
    darwin: ['open'],
    linux: ['xdg-open'],
    win32: ['rundll32', 'url.dll,FileProtocolHandler'],
  }[operatingSystem]
  const opener = spawn(command, [...args, url], { detached: true, stdio: 'ignore' })
  opener.unref()
  await once(opener, 'spawn')
}

/**
 * Whether the system has handed a link back. Where the user's browser is also the application's, as
 * on macOS, it may pick the application's own process, and handing the link out again would loop.
 */
export const hasComeBack = (url: string): boolean => handedOut.has(url)
