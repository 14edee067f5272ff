import { HelperProcess } from '@host/platform/system/helperProcess'
import type { Drawings } from './pictureProcess.js'

const IDLE_LIMIT_MS = 5 * 60_000

let current: HelperProcess | undefined
let idle: NodeJS.Timeout | undefined
process.on('exit', () => current?.end())

function start(): HelperProcess {
  const started = new HelperProcess(new URL('./pictureProcess.js', import.meta.url))
  const forget = () => {
    if (current === started) current = undefined
  }
  void started.ended.then(forget)
  clearTimeout(idle)
  // The library gives no memory back.
  idle = setTimeout(() => {
    if (started.isBusy) return
    forget()
    started.end()
  }, IDLE_LIMIT_MS).unref()
  return started
}

/**
 * Draws in a process of its own, which starts with the first picture: a malicious one may crash the
 * library, and the library's threads may hold up an exit.
 */
export async function drawPicture<Drawing extends keyof Drawings>(
  drawing: Drawing,
  ...args: Parameters<Drawings[Drawing]>
): Promise<Buffer> {
  current ??= start()
  try {
    return (await current.call(drawing, args)) as Buffer
  } finally {
    idle?.refresh()
  }
}
