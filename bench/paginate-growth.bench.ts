// Paginating 120 pages against 12, in the built preview page: the cost must grow linearly.
import { chromium, type Page } from '@playwright/test'
import type { PreviewFrameCommands } from '@shared/frames/preview'
import { FramePage } from '../e2e/frames/framePage'
import { BUILT_PAGES, serveFolder } from '../e2e/frames/staticServer'
import { browserOptions } from '../e2e/frames/systemBrowser'
import { compare, defineBenchmark } from './measure'

const ROUNDS = 9

function scene(number: number): string {
  return [
    `INT. ROOM ${number} - DAY`,
    `Door ${number} opens on a *long* corridor. Somebody has left the lights on again, all of them.`,
    `NORA\n(counting)\nThat makes ${number}. I said that we should have turned left at the stairs.`,
    `ABEL\nYou said so ${number} times.\nI heard you on every one of them.`,
    'CUT TO:',
  ].join('\n\n')
}

/**
 * Scenes are numbered from 0 and parted by a blank line, as the blocks within a scene are.
 */
const script = (scenes: number) => Array.from({ length: scenes }, (_, n) => scene(n)).join('\n\n')

/** Parses, paginates and shows the text. Timed inside the page, from an empty viewer. */
function paginate(page: Page, text: string): Promise<number> {
  // The text is passed as an argument because the function runs in the page and cannot reach
  // variables out here.
  return page.evaluate(async (text) => {
    const { commands } = window as unknown as { commands: PreviewFrameCommands }
    await commands.setupText('', 'fountain', {})
    const start = performance.now()
    await commands.setupText(text, 'fountain', {})
    return performance.now() - start
  }, text)
}

/** The longest script that still fits on that many pages. */
async function scriptOfPages(page: Page, pages: number): Promise<string> {
  // A binary search between a number of scenes taken to fit and one taken to be too many. Neither
  // end is tried, so it relies on a page holding at least one scene and fewer than four. For 12
  // pages it starts from 12 and 48 and tries 30 first.
  let [fitting, tooMany] = [pages, pages * 4]
  while (tooMany - fitting > 1) {
    const scenes = Math.floor((fitting + tooMany) / 2)
    await paginate(page, script(scenes))
    // Counts `.header` elements as pages. An exact fit moves the lower end up, so the search goes
    // on for a longer script.
    if ((await page.locator('.header').count()) <= pages) fitting = scenes
    else tooMany = scenes
  }
  // The two ends are now neighbours, so one scene more would be too many.
  return script(fitting)
}

/**
 * Ten times the pages should cost about ten times as much; 12 leaves a fifth for noise, while
 * quadratic growth would come near 100.
 */
export default defineBenchmark({
  unit: 'ms',
  limit: 12,
  async run() {
    const server = await serveFolder(BUILT_PAGES)
    const browser = await chromium.launch(browserOptions())
    try {
      const page = await browser.newPage()
      const frame = await FramePage.open(page, `${server.origin}/ziduruve3/preview/index.html`)
      // Set once before the search, so that the scripts are sized and timed under the same print
      // settings.
      await frame.call('configurePrint', 'Benchmark', 216, 279)
      const long = await scriptOfPages(page, 120)
      const short = await scriptOfPages(page, 12)
      return await compare(
        ROUNDS,
        () => paginate(page, long),
        () => paginate(page, short),
      )
    } finally {
      await browser.close()
      await server.close()
    }
  },
})
