import { HelperGivenUp, HelperProcess } from '@host/platform/system/helperProcess'
import type { Drawings } from './pictureProcess.js'

/** After this, it ends: the library gives no memory back. */
const IDLE_LIMIT_MS = 5 * 60_000
/** Nobody takes a photo that is drawn for longer, but a file of some kilobytes can ask for hours. */
const SILENCE_LIMIT_MS = 60_000

let current: HelperProcess | undefined
let limit: NodeJS.Timeout | undefined
process.on('exit', () => current?.end())

function start(): HelperProcess {
  const started = new HelperProcess(new URL('./pictureProcess.js', import.meta.url))
  void started.ended.then(() => forget(started))
  return started
}

function forget(helper: HelperProcess): void {
  if (current === helper) current = undefined
}

/** Called whenever the process gets to work or answers. */
function limitSilence(helper: HelperProcess): void {
  clearTimeout(limit)
  const end = () => {
    forget(helper)
    helper.giveUp()
  }
  limit = setTimeout(end, helper.isBusy ? SILENCE_LIMIT_MS : IDLE_LIMIT_MS).unref()
}

/**
 * Draws in a process of its own, which starts with the first picture: a malicious one may crash the
 * library or keep it busy for good, and the library's threads may hold up an exit.
 */
export async function drawPicture<Drawing extends keyof Drawings>(
  drawing: Drawing,
  ...args: Parameters<Drawings[Drawing]>
): Promise<Awaited<ReturnType<Drawings[Drawing]>>> {
  const helper = (current ??= start())
  const wasBusy = helper.isBusy
  const drawn = helper.call(drawing, args)
  if (!wasBusy) limitSilence(helper)
  try {
    return (await drawn) as Awaited<ReturnType<Drawings[Drawing]>>
  } catch (error) {
    if (error instanceof HelperGivenUp) return drawPicture(drawing, ...args)
    throw error
  } finally {
    if (helper === current) limitSilence(helper)
  }
}
