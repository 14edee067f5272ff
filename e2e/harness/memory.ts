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

/** Repeats the visit, and expects each to leave as much in memory as the second did. */
export async function expectSteadyMemory(page: Page, rounds: number, visit: () => Promise<void>) {
  // The first ones load the code and fill the caches.
  for (let round = 0; round < 2; round++) await visit()
  const early = await heldBy(page)
  for (let round = 2; round < rounds; round++) await visit()
  // What is only fading out still goes.
  const growth = async () => {
    const late = await heldBy(page)
    return Math.max(late.heap / early.heap, late.nodes / early.nodes, late.frames / early.frames)
  }
  await expect.poll(growth).toBeLessThan(1.1)
}
