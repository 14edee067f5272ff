import { readFile } from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'
import { launchApp, type App } from '../../e2e/harness/app'
import { seedEntries } from '../../e2e/views/seed'
import { longJournal } from '../../e2e/views/seed/longJournal'
import { defineBenchmark } from '../measure'

/** Node tidies its memory once, up to 16 seconds after a start. */
const SETTLING_MS = 20_000
const MEASURED_MS = 20_000

/** Milliseconds of processor time that the host and its browser have taken so far. Linux only. */
async function processorTime(app: App): Promise<number> {
  const session = await app.page.context().browser()?.newBrowserCDPSession()
  if (!session) throw new Error('The browser has gone')
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  await session.detach()
  const stat = await readFile(`/proc/${app.host.pid}/stat`, 'utf8')
  // After the command's name, fields 12 and 13 are the ticks in user and in kernel mode.
  const [user, system] = stat.split(') ')[1]?.split(' ').slice(11, 13) ?? []
  const seconds = processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0)
  return seconds * 1000 + (Number(user) + Number(system)) * 10
}

async function idleTime(prepare: (app: App) => Promise<unknown>): Promise<number> {
  const app = await launchApp()
  try {
    await prepare(app)
    await delay(SETTLING_MS)
    const before = await processorTime(app)
    await delay(MEASURED_MS)
    return (await processorTime(app)) - before
  } finally {
    await app.dispose()
  }
}

async function showTimeline(app: App): Promise<void> {
  await seedEntries(app.page, longJournal(100, 300))
  await (await app.restart()).locator('[elementtiming]').first().waitFor()
}

/** A page that only has a timer, at the rate at which the window follows the cursor. */
async function showBlankPage({ page }: App): Promise<void> {
  await page.goto('about:blank')
  await page.evaluate(() => void setInterval(() => {}, 75))
}

/** The processor time of host and browser over 20 seconds in which nothing is touched. */
export default defineBenchmark({
  unit: 'ms',
  limit: 2,
  run: async () => ({
    ours: await idleTime(showTimeline),
    baseline: await idleTime(showBlankPage),
  }),
})
