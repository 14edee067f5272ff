import { expect, type Page } from '@playwright/test'

/** What the window holds after a collection. */
async function heldBy(page: Page) {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  await session.send('Performance.enable')
  const { metrics } = await session.send('Performance.getMetrics')
  await session.detach()
  const amount = (name: string) => metrics.find((metric) => metric.name === name)?.value ?? NaN
  return { heap: amount('JSHeapUsedSize'), nodes: amount('Nodes'), frames: amount('Frames') }
}

/**
 * Repeats the visit until one leaves no more in memory than the one before. The browser itself holds on
 * to the latest few frames, but what is leaked grows each time.
 */
export async function expectSteadyMemory(page: Page, visit: () => Promise<void>) {
  await visit()
  let before = await heldBy(page)
  const growth = async () => {
    await visit()
    const now = await heldBy(page)
    const ratios = [now.heap / before.heap, now.nodes / before.nodes, now.frames / before.frames]
    before = now
    return Math.max(...ratios)
  }
  await expect.poll(growth, { timeout: 240_000 }).toBeLessThan(1.02)
}
