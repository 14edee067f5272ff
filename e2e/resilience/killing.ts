import { setTimeout as delay } from 'node:timers/promises'
import type { App } from '../harness'
import type { StandIns } from '../standins'

export const VICTIMS = ['the host and the browser', 'the browser', 'the host'] as const

const LONGEST_LAG_MS = 15

export interface KillPlan {
  victim: (typeof VICTIMS)[number]
  random: () => number
}

export async function browserPid({ page }: App, type = 'browser'): Promise<number> {
  const session = await page.context().browser()?.newBrowserCDPSession()
  const listed = await session?.send('SystemInfo.getProcessInfo')
  const found = listed?.processInfo.find((each) => each.type === type)
  if (!found) throw new Error(`The browser tells no process of the type ${type}`)
  return found.id
}

/** A step is the start or the end of a write to the window's database, or a call of a service. */
async function onEveryStep({ page }: App, standIns: StandIns, listener: () => void) {
  standIns.faults.atRandom = () => void listener()
  page.on('console', (message) => message.text() === 'database step' && listener())
  await page.evaluate(() => {
    const { objectStore } = IDBTransaction.prototype
    const begun = new WeakSet<IDBTransaction>()
    const step = () => console.debug('database step')
    // Not where transactions begin: the window keeps that function from before.
    IDBTransaction.prototype.objectStore = function (name) {
      if (this.mode === 'readwrite' && !begun.has(this)) {
        begun.add(this)
        step()
        this.addEventListener('complete', step)
      }
      return objectStore.call(this, name)
    }
  })
}

/**
 * Kills just after one of the first `steps` steps of `work`, or at its end if that comes sooner.
 * Counting steps instead of time puts the kill inside the work on a machine of any speed.
 */
export async function killDuring(
  app: App,
  standIns: StandIns,
  { victim, random, steps }: KillPlan & { steps: number },
  work: () => Promise<unknown>,
): Promise<void> {
  const pid = await browserPid(app)
  let stepsLeft = Math.ceil(random() * steps)
  let reach = () => {}
  const reached = new Promise<void>((resolve) => (reach = resolve))
  await onEveryStep(app, standIns, () => --stepsLeft === 0 && reach())

  const working = work()
  await Promise.race([working, reached.then(() => delay(random() * LONGEST_LAG_MS))])
  // The browser leads a process group, which holds its renderers and its storage service.
  if (victim !== 'the host') process.kill(-pid, 'SIGKILL')
  if (victim === 'the browser') await app.host.exited
  await Promise.all([app.quit('SIGKILL'), working.catch(() => {})])
  standIns.faults.clear()
}
