import { readFile } from 'node:fs/promises'
import { chromium } from '@playwright/test'
import type { LatexFrameCommands } from '@shared/frames/latex'
import { FramePage } from '../e2e/frames/framePage'
import { BUILT_PAGES, serveFolder } from '../e2e/frames/staticServer'
import { browserOptions } from '../e2e/frames/systemBrowser'
import { compare, defineBenchmark, timed } from './measure'

const ROUNDS = 3
/** The sample article fills about two printed pages. */
const PAGES_PER_ARTICLE = 2

/** A bracket that is not closed must not make the reader look for its end again and again. */
const FORMULAS =
  'Let $x \\in [0,1)$ and \\(y \\in (0,x]\\), so that \\[ xy \\in [0,1) \\]\n'.repeat(10)

async function documentOf(pages: number): Promise<string> {
  const sample = new URL('../ziduruve3/samples/article.latex', import.meta.url)
  const article = await readFile(sample, 'utf8')
  return article.replace(/(?<=\\begin\{document\}).*(?=\\end\{document\})/s, (body) =>
    (body + FORMULAS).repeat(pages / PAGES_PER_ARTICLE),
  )
}

/** Loading and saving 100 pages in the LaTeX page, against 10. */
export default defineBenchmark({
  unit: 'ms',
  limit: 14,
  async run() {
    const server = await serveFolder(BUILT_PAGES)
    const browser = await chromium.launch(browserOptions())

    async function loadAndSave(pages: number): Promise<number> {
      const page = await browser.newPage()
      const address = `${server.origin}/ziduruve3/latex/index.html?formatType=latex`
      const frame = await FramePage.open<LatexFrameCommands>(page, address)
      async function roundTrip(text: string) {
        await frame.call('setupText', text, 'latex')
        await frame.call('content', 'save', 'latex')
      }
      // Fetching the converters is no part of the growth.
      await roundTrip(await documentOf(PAGES_PER_ARTICLE))
      await frame.call('setupText', '', 'latex')

      const text = await documentOf(pages)
      const duration = await timed(() => roundTrip(text))
      await page.close()
      return duration
    }

    try {
      return await compare(
        ROUNDS,
        () => loadAndSave(100),
        () => loadAndSave(10),
      )
    } finally {
      await browser.close()
      await server.close()
    }
  },
})
