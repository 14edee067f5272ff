/*
 * Checks what becomes of LaTeX source on its way through the editor: loaded, perhaps edited or
 * pasted into, then saved and compared. Source that was not edited must come back character for
 * character, while an edit may rewrite the notation but must keep the content. Most tests load
 * through the page object and type at the caret it leaves at the end.
 */
import { readFile } from 'node:fs/promises'
import type { Locator } from '@playwright/test'
import { expect, test } from './latexPage'

const article = await readFile(
  new URL('../../ziduruve3/samples/article.latex', import.meta.url),
  'utf8',
)

test('an article passes through the editor whole, and is downloaded', async ({ editor, page }) => {
  const { frame } = editor
  await frame.call('setupText', article, 'latex')
  expect(await editor.source()).toBe(article)
  // Neither loading nor saving may count as a change by the user.
  expect(await frame.sent('dirty')).toEqual([])
  await frame.call('requestFocusAt', 'end')
  await page.keyboard.type('!')
  const saved = await editor.source()
  // The lookbehind skips command names: `\textbf{red}` yields `red` alone, since `t` follows a
  // backslash and the later letters follow a word character.
  const words = (source: string) => source.toLowerCase().match(/(?<![\\\w])[a-z]+\b/g)!
  const kept = new Set(words(saved))
  // The colour is now given in numbers.
  expect(words(article).filter((word) => !kept.has(word))).toEqual(['red'])
  expect(saved).toContain('\\Centering\n\\begin{tabular}{|l|@{\\,}c|p{3cm}|}')
  expect(saved).toContain('\\multicolumn{2}{|c|}{Week} & Remark\\\\')
  expect(await frame.call('outline')).toEqual([
    { tagName: 'h1', textContent: 'Reading the tides' },
    { tagName: 'h2', textContent: 'What to bring' },
  ])

  await frame.call('setupText', saved, 'latex')
  // Waiting starts before the command that triggers the download, as an event fired earlier would
  // be missed.
  const downloading = page.waitForEvent('download')
  await frame.call('content', 'save', 'latexAndDownload')
  const download = await downloading
  expect(download.suggestedFilename()).toBe('out.tex')
  expect(await readFile(await download.path(), 'utf8')).toBe(saved)

  // The row has two cells for three columns because `\wide` takes up two. An edit elsewhere must
  // not pad it with a third cell.
  const spannedByMacro = '\\begin{tabular}{lll}\n\\wide{2}{a} & b\n\\end{tabular}'
  await editor.load(spannedByMacro)
  await page.keyboard.type('!')
  expect(await editor.body()).toBe(`${spannedByMacro}\n\n!`)
})

test('source that cannot be read outlasts an edit', async ({ editor, page }) => {
  await editor.load('years \\textbf{of work')
  await page.keyboard.type(' and a day')
  // The brace is still open after the edit; none is added to close it.
  expect(await editor.body()).toBe('years \\textbf{of work and a day')

  const chapter = '\\section{One}\nIt was a_dark night.\n'
  await editor.frame.call('setupText', chapter, 'latex')
  expect(await editor.source()).toBe(chapter)
  await editor.frame.call('requestFocusAt', 'end')
  await page.keyboard.type('!')
  // Unedited, the bare underscore came back as it was. Once a character is typed, the text is
  // written anew and the underscore escaped.
  expect(await editor.body()).toBe('\\section{One}\nIt was a\\_dark night.!')
})

test('only a new formula brings the packages for mathematics along', async ({ editor, page }) => {
  const source = '\\documentclass{article}\n\\begin{document}\n$x$ \n\\end{document}'
  await editor.frame.call('setupText', source, 'latex')
  await editor.frame.call('requestFocusAt', 'end')
  await page.keyboard.type(' y')
  // The formula already in the source needs no package added, even though the text was edited.
  expect(await editor.source()).not.toContain('ams')
  await page.keyboard.type(' $y$')
  expect(await editor.source()).toContain('\\usepackage{amssymb}')
})

test('the host reads and replaces the preamble', async ({ editor }) => {
  await editor.load('a')
  await editor.frame.call('requestPreamble')
  expect(await editor.frame.last('preamble:')).toContain('\\title{Title Page}')
  await editor.frame.call('update', 'preamble', '\\documentclass{book}')
  expect(await editor.source()).toMatch(/^\\documentclass\{book\}\n\\usepackage/)
  expect(await editor.frame.last('dirty')).toEqual({ dirtyState: true })
})

/**
 * `html` is handed over as an argument because the callback runs in the browser, where variables
 * of the test are out of reach.
 */
const paste = (surface: Locator, html: string) =>
  surface.evaluate((surface, html) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', html)
    surface.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
  }, html)

test('lines, lists, colours, formulas and emoji of other programs are pasted as such', async ({
  editor,
}) => {
  await editor.load('')
  // The bullet sits in a span marked `Ignore`, so it must not show up in the item's text.
  const item =
    '<p class="MsoListParagraph" style="mso-list: l0 level1 lfo1"><span style="mso-list: Ignore">·</span>c</p>'
  const formula =
    '<math><semantics><mi>x</mi><annotation encoding="application/x-tex">x</annotation></semantics></math>'
  const colored = '<span style="color:red">b</span> <span style="background:lime">b</span>'
  await paste(
    editor.surface,
    `<div>a</div><div><br></div><div>${colored}</div>${item}<p>${formula} <img class="emoji" alt="😂" src="https://a.org/b.png"></p>`,
  )
  const colors = '\\textcolor[RGB]{255, 0, 0}{b} \\qkcolorboxrgb{0, 255, 0}{b}'
  const list = '\\begin{itemize}\n\\item c\n\\end{itemize}'
  expect(await editor.body()).toBe(`a\n\n${colors}\n${list}\n$x$ 😂`)
})

test('a pasted table has as many columns as its widest row', async ({ editor }) => {
  await editor.load('')
  const rows = '<tr><td colspan="2">a</td><td>b</td></tr><tr><td>c</td><td>d</td></tr>'
  await paste(editor.surface, `<table>${rows}</table>`)
  // The first row spans 2 + 1 = 3 columns, the second has 2, so three are declared. The spanning
  // cell is followed by an empty one.
  expect(await editor.body()).toContain('\\begin{tabular}{c|c|c}\n\\hline\na &  & b')
})

test('a table of some thousand rows is opened and saved', async ({ editor, page }) => {
  test.slow()
  const table = `\\begin{tabular}{ll}\n${'a & b \\\\\n'.repeat(3000)}\\end{tabular}`
  await editor.load(table)
  await page.keyboard.type('!')
  expect((await editor.body()).match(/a & b/g)).toHaveLength(3000)
})
