/*
 * Compares what the preview page's main thread spends on two Markdown texts of about the same
 * length, one dense with marks and one like a diary. Each measurement opens a fresh page, warms it
 * up with a short text, and takes the difference of a running counter around the long one. The
 * browser and the server are shared by all rounds.
 */
import { chromium } from '@playwright/test'
import type { PreviewFrameCommands } from '@shared/frames/preview'
import { FramePage } from '../../e2e/frames/framePage'
import { BUILT_PAGES, serveFolder } from '../../e2e/frames/staticServer'
import { browserOptions } from '../../e2e/frames/systemBrowser'
import { compare, defineBenchmark } from '../measure'

const ROUNDS = 5
/**
 * Characters per text. `repeat` drops the fraction: the 34 characters of `DENSE` go in 2941 times,
 * which makes 99,994, and the 125 of `DIARY` exactly 800 times.
 */
const SIZE = 100_000

const DENSE = '# a\n- b\n- *c*\n\n|d|e|\n|-|-|\n|f|g|\n\n'
const DIARY =
  '## A day\n\nWe walked along the river to the old bridge, had *coffee* there, and came back late.\n\n- Bread\n- Soap for the boat\n\n'

/** Processor time of showing 100 KB of hardly anything but marks and line ends, against a diary's. */
export default defineBenchmark({
  unit: 'ms',
  limit: 2,
  async run() {
    const server = await serveFolder(BUILT_PAGES)
    const browser = await chromium.launch(browserOptions())

    async function show(piece: string): Promise<number> {
      const page = await browser.newPage()
      const address = `${server.origin}/ziduruve3/preview/index.html`
      const frame = await FramePage.open<PreviewFrameCommands>(page, address)
      const session = await page.context().newCDPSession(page)
      // The counters can be read only after the domain is enabled for this session.
      await session.send('Performance.enable')
      async function threadTime(): Promise<number> {
        const { metrics } = await session.send('Performance.getMetrics')
        // The protocol gives seconds. A metric that is missing becomes NaN, not a plausible zero.
        return 1000 * (metrics.find(({ name }) => name === 'ThreadTime')?.value ?? NaN)
      }
      // Fetching the converters is no part of it.
      await frame.call('setupTextForExport', DIARY, 'md')
      // The counter runs from the page's start, so loading and the warm-up have to be subtracted.
      const before = await threadTime()
      await frame.call('setupTextForExport', piece.repeat(SIZE / piece.length), 'md')
      // Asked for before the second reading, so that the work of answering it counts as well.
      await frame.call('getContentHeight')
      const duration = (await threadTime()) - before
      await page.close()
      return duration
    }

    try {
      return await compare(
        ROUNDS,
        () => show(DENSE),
        () => show(DIARY),
      )
    } finally {
      await browser.close()
      await server.close()
    }
  },
})
