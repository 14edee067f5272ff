import { readFile } from 'node:fs/promises'
import { expect, test } from './latexPage'

const article = await readFile(
  new URL('../../ziduruve3/samples/article.latex', import.meta.url),
  'utf8',
)

test('an article passes through the editor whole, and is downloaded', async ({ editor, page }) => {
  const { frame } = editor
  await frame.call('setupText', article, 'latex')
  const saved = await editor.source()
  const words = (source: string) => source.toLowerCase().match(/(?<![\\\w])[a-z]+\b/g)!
  const kept = new Set(words(saved))
  // The colour is now given in numbers.
  expect(words(article).filter((word) => !kept.has(word))).toEqual(['red'])
  expect(saved).toContain('\\Centering\n\\begin{tabular}{|l|@{\\,}c|p{3cm}|}')
  expect(saved).toContain('\\multicolumn{2}{|c|}{Week} & Remark\\\\')
  expect(await frame.sent('dirty')).toEqual([])
  expect(await frame.call('outline')).toEqual([
    { tagName: 'h1', textContent: 'Reading the tides' },
    { tagName: 'h2', textContent: 'What to bring' },
  ])

  await frame.call('setupText', saved, 'latex')
  const downloading = page.waitForEvent('download')
  await frame.call('content', 'save', 'latexAndDownload')
  const download = await downloading
  expect(download.suggestedFilename()).toBe('out.tex')
  expect(await readFile(await download.path(), 'utf8')).toBe(saved)

  const spannedByMacro = '\\begin{tabular}{lll}\n\\wide{2}{a} & b\n\\end{tabular}'
  await editor.load(spannedByMacro)
  expect(await editor.body()).toBe(spannedByMacro)
})

test('a source that cannot be read is saved as it came, until an edit', async ({ editor }) => {
  const broken = '\\begin{document}\n\\textbf{years of work\n\\end{document}\n'
  await editor.frame.call('setupText', broken, 'latex')
  expect(await editor.frame.sent('textHandled')).toHaveLength(1)
  await expect(editor.surface).toHaveText('')
  expect(await editor.source()).toBe(broken)

  await editor.frame.call('insert', 'symbol', 'TeX')
  expect(await editor.body()).toBe('\\TeX{}')
})

test('the host reads and replaces the preamble', async ({ editor }) => {
  await editor.load('a')
  await editor.frame.call('requestPreamble')
  expect(await editor.frame.last('preamble:')).toContain('\\title{Title Page}')
  await editor.frame.call('update', 'preamble', '\\documentclass{book}')
  expect(await editor.source()).toMatch(/^\\documentclass\{book\}\n\\usepackage/)
  expect(await editor.frame.last('dirty')).toEqual({ dirtyState: true })
})
