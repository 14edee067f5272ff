import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test, type App } from '../harness'
import { bundleModule } from '../journal/loadModule'
import { seededRandom } from '../views/seed/landscapes'
import { DAMAGES } from './damages'
import { localEntries } from './journalContents'
import { browserPid } from './killing'
import type * as Saver from './saveInPage'

const ROUNDS = Number(process.env.KILL_ROUNDS ?? 10)

/** What was saved for this long survives the loss of everything but the copy. */
const SAFE_AFTER_MS = 2000

const SLOW = { timeout: 40_000 }

/** Long ones lie in files of their own. */
function textOf(name: string, random: () => number): string {
  const words = random() < 0.2 ? 12_000 : 20
  return [name, ...Array.from({ length: words }, () => random().toString(36).slice(2, 9))].join(' ')
}

const shown = ({ page }: App) =>
  page
    .getByText(/^Round/)
    .first()
    .waitFor()

let script: Promise<string> | undefined

async function save({ page }: App, text: string): Promise<void> {
  script ??= bundleModule('e2e/resilience/saveInPage.ts', 'saver')
  await page.evaluate(`if (!globalThis.saver) { ${await script}; globalThis.saver = saver }; 0`)
  await page.evaluate(
    (text) => (globalThis as unknown as { saver: typeof Saver }).saver.save(text),
    text,
  )
}

/** Saves until the application is killed, and tells when each text was reported as saved. */
async function write(app: App, round: number, random: () => number): Promise<Map<string, number>> {
  const saved = new Map<string, number>()
  const pid = await browserPid(app)
  const further = random() * 3000
  const killAfter = async (wait: number) => {
    await delay(wait)
    process.kill(-pid, 'SIGKILL')
    await app.quit('SIGKILL')
  }
  let killed: Promise<void> | undefined
  for (let count = 0; ; count++) {
    const text = textOf(`Round${round}-${count}`, random)
    saved.set(text, Infinity)
    try {
      await save(app, text)
    } catch (error) {
      if (killed) {
        await killed
        return saved
      }
      // The browser may have found damage only now. The next save waits for the refilled database.
      if (count > 5) throw error
      continue
    }
    saved.set(text, Date.now())
    // So that at least the first one is safe, however slow the machine is.
    killed ??= killAfter(SAFE_AFTER_MS + further)
    await delay(random() * 400)
  }
}

test('no kill with damage of any kind takes an entry that was saved for two seconds', async ({
  app,
}) => {
  test.setTimeout(ROUNDS * 90_000)
  const kinds = Object.entries(DAMAGES)
  let kept: string[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const [damage, inflict] = kinds[round % kinds.length]!
    await test.step(`round ${round}: ${damage}`, async () => {
      const random = seededRandom((round + 1) ** 2)
      const saved = await write(app, round, random)
      const killedAt = Date.now()
      inflict(app, random())
      await app.start()
      await shown(app)

      const safe = [...saved].filter(([, at]) => at < killedAt - SAFE_AFTER_MS)
      const due = [...kept, ...safe.map(([text]) => text)]
      const texts = async () => (await localEntries(app.page)).map(({ text }) => text)
      // A table cannot be read as a whole before the last of its unreadable rows is mended.
      const read = async () => (kept = await texts().catch(() => []))
      await expect.poll(async () => missing(due, await read()), SLOW).toEqual([])
      // Until a damaged copy has been made anew, the database is all there is.
      const links = join(app.userData, 'journal/links')
      if (damage.includes('copy')) await expect.poll(() => existsSync(links), SLOW).toBe(false)
      expect(new Set(kept).size).toBe(kept.length)
    })
  }
})

const missing = (due: string[], found: string[]) =>
  due.filter((text) => !found.includes(text)).map((text) => text.slice(0, 20))
