// The 95th percentile from key to layout in a 20,000-word entry, against the bare editor core.
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import type { TiptapEditorHTMLElement } from '@tiptap/core'
import { build } from 'vite'
import type { WordFrameCommands } from '@shared/frames/word'
import { FramePage } from '../../e2e/frames/framePage'
import { BUILT_PAGES, serveFolder } from '../../e2e/frames/staticServer'
import { browserOptions } from '../../e2e/frames/systemBrowser'
import { compare, defineBenchmark } from '../measure'
import { typist } from './typist'

const BARE_PAGES = join(import.meta.dirname, '../.cache/typing')
/**
 * With the typist's default text a round is 159 keys. Its figure is at index floor(159 × 0.95) =
 * 151 of the sorted times, so the seven slowest keys lie above it.
 */
const ROUNDS = 9

/** Forty sections of a heading and ten paragraphs of fifty words. */
function longEntry(): string {
  // Ten words, so five repeats make a paragraph of 50, ten paragraphs 500, and forty sections
  // 20,000 besides the headings.
  const sentence = 'We walked along the <strong>river</strong> until the <em>light</em> was gone. '
  return `<h2>Day</h2>${`<p>${sentence.repeat(5).trim()}</p>`.repeat(10)}`.repeat(40)
}

export default defineBenchmark({
  unit: 'ms',
  limit: 1.5,
  async run() {
    // The folder lies outside Vite's root, where Vite does not empty it unless told to.
    const output = { outDir: BARE_PAGES, emptyOutDir: true }
    // The build has to end before its folder is served. Without a config file, no settings from
    // elsewhere get into the baseline.
    await build({ configFile: false, root: import.meta.dirname, logLevel: 'error', build: output })
    const [ourSite, bareSite] = await Promise.all([
      serveFolder(BUILT_PAGES),
      serveFolder(BARE_PAGES),
    ])
    const browser = await chromium.launch(browserOptions())
    try {
      const address = `${ourSite.origin}/ziduruve3/word/index.html?formatType=html`
      const word = await FramePage.open<WordFrameCommands>(await browser.newPage(), address)
      await word.call('configureScrollMode', 'padding')
      await word.call('setupText', longEntry(), 'html')

      const bare = await browser.newPage()
      await bare.goto(`${bareSite.origin}/index.html`)
      // Tiptap puts the editor on its own element. The function runs in the page and can't see
      // this module, so the text is handed over as an argument.
      await bare.locator('.tiptap').evaluate((surface: TiptapEditorHTMLElement, html) => {
        surface.editor!.commands.setContent(html)
      }, longEntry())

      return await compare(ROUNDS, await typist(word.page), await typist(bare))
    } finally {
      // Also runs when a round throws, since an open browser or server would keep the process
      // alive.
      await Promise.all([browser.close(), ourSite.close(), bareSite.close()])
    }
  },
})
