// A key in a paragraph of two thousand links, against the same words without them.
import { chromium } from '@playwright/test'
import type { WordFrameCommands } from '@shared/frames/word'
import { FramePage } from '../../e2e/frames/framePage'
import { BUILT_PAGES, serveFolder } from '../../e2e/frames/staticServer'
import { browserOptions } from '../../e2e/frames/systemBrowser'
import { compare, defineBenchmark } from '../measure'
import { typist } from './typist'

const ROUNDS = 5
/**
 * Nine characters, each of which has to make one edit or the typist throws. The percentile's index
 * is floor(9 × 0.95) = 8, the last after sorting, so a round's figure is its slowest key.
 */
const TYPED = 'and so on'

export default defineBenchmark({
  unit: 'ms',
  limit: 12,
  async run() {
    const site = await serveFolder(BUILT_PAGES)
    const browser = await chromium.launch(browserOptions())
    const address = `${site.origin}/ziduruve3/word/index.html?formatType=html`

    async function typistAmong(words: string) {
      const word = await FramePage.open<WordFrameCommands>(await browser.newPage(), address)
      // The repeats stand inside a single paragraph, so each key edits a block that holds all two
      // thousand of them.
      await word.call('setupText', `<p>${words.repeat(2000)}</p>`, 'html')
      return typist(word.page, TYPED)
    }

    try {
      // Both pages show the same characters and differ only in the anchors around them. Each has
      // its own browser page, opened before the rounds begin.
      const amongLinks = await typistAmong('<a href="http://a.b">http://a.b</a> ')
      return await compare(ROUNDS, amongLinks, await typistAmong('http://a.b '))
    } finally {
      await Promise.all([browser.close(), site.close()])
    }
  },
})
