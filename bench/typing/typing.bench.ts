// The 95th percentile from key to layout in a 20,000-word entry, against the bare editor core.
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import type { TiptapEditorHTMLElement } from '@tiptap/core'
import { build } from 'vite'
import type { WordFrameCommands } from '@shared/frames/word'
import { FramePage } from '../../e2e/frames/framePage'
import { BUILT_PAGES, serveFolder } from '../../e2e/frames/staticServer'
import { browserOptions } from '../../e2e/frames/systemBrowser'
import { compare, defineBenchmark } from '../measure'

const BARE_PAGES = join(import.meta.dirname, '../.cache/typing')
const ROUNDS = 9
const TYPED = 'and so the day went on much as the one before it had '.repeat(3)

/** Forty sections of a heading and ten paragraphs of fifty words. */
function longEntry(): string {
  const sentence = 'We walked along the <strong>river</strong> until the <em>light</em> was gone. '
  return `<h2>Day</h2>${`<p>${sentence.repeat(5).trim()}</p>`.repeat(10)}`.repeat(40)
}

/** Runs in the page. The clock stops after the editor's and the page's work and a full layout. */
function startRecording(surface: TiptapEditorHTMLElement) {
  const editor = surface.editor!
  const latencies: number[] = []
  let pressed = 0
  addEventListener('keydown', () => (pressed = performance.now()), true)
  editor.on('update', async () => {
    // What the page derives from the new state runs in the microtasks that follow.
    for (let turn = 0; turn < 10; turn++) await Promise.resolve()
    surface.getBoundingClientRect()
    latencies.push(performance.now() - pressed)
  })
  editor.commands.focus(Math.floor(editor.state.doc.content.size / 2) + 40)
  return latencies
}

async function typist(page: Page): Promise<() => Promise<number>> {
  const recording = await page.locator('.tiptap').evaluateHandle(startRecording)
  await page.locator('.tiptap:focus').waitFor()
  return async () => {
    await page.bringToFront()
    await page.keyboard.type(TYPED, { delay: 10 })
    const latencies = await recording.evaluate((all) => all.splice(0))
    if (latencies.length !== TYPED.length) throw new Error('Not every key made one edit')
    return latencies.sort((a, b) => a - b)[Math.floor(latencies.length * 0.95)]!
  }
}

export default defineBenchmark({
  unit: 'ms',
  limit: 1.5,
  async run() {
    const output = { outDir: BARE_PAGES, emptyOutDir: true }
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
      await bare.locator('.tiptap').evaluate((surface: TiptapEditorHTMLElement, html) => {
        surface.editor!.commands.setContent(html)
      }, longEntry())

      return await compare(ROUNDS, await typist(word.page), await typist(bare))
    } finally {
      await Promise.all([browser.close(), ourSite.close(), bareSite.close()])
    }
  },
})
