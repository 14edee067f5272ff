import type { App } from '../../e2e/harness/app'

/** When the browser first painted an element that carries `elementtiming`, in epoch milliseconds. */
function firstPaint(): Promise<number> {
  return new Promise((resolve) => {
    new PerformanceObserver((list) => {
      const times = list.getEntries().map(({ startTime }) => startTime)
      resolve(performance.timeOrigin + Math.min(...times))
    }).observe({ type: 'element', buffered: true })
  })
}

/** From starting the host's process to that paint, so that attaching to the window is not counted. */
export async function timeLaunch(app: App): Promise<number> {
  const started = Date.now()
  try {
    const page = await app.start()
    await page.locator('[elementtiming]').first().waitFor()
    return (await page.evaluate(firstPaint)) - started
  } finally {
    await app.quit()
  }
}
