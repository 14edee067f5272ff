/*
 * Drives the screenplay editor from the side of its host: text, title pages, notes and elements go
 * in as commands, and messages and saved Fountain text come out. Tests load a script, which leaves
 * the caret at its end, move the caret by position, click or key, then call the frame and compare
 * what is saved. The last two load very large scripts, where a load that hangs runs into the time
 * limit of the test.
 */
import type { ScreenplayActiveStates } from '@shared/frames/screenplay'
import { expect, test } from './screenplayPage'

test('a loaded script is saved unchanged, and is not dirty', async ({ editor }) => {
  // The pieces are joined by one more line end. Double blanks, the no-break space and the tabs
  // have to come back character by character, since the whole string is compared.
  const script = [
    'Title: A **Big** Day\n\n\n## Scene\n\nINT. HALL [[where?]] #007#\n',
    '  Two  blanks, *one [[note]] here* and 10\u00a0km.\n\n@McCoy (V.O.)\n~Sung\n',
    'a\tb\nc\td\n===\n!FORCED\n/*\n  kept\nout\n*/',
  ].join('\n')
  await editor.load(script)
  expect(await editor.saved()).toBe(script)
  expect(await editor.frame.sent('dirty')).toEqual([])
  expect(await editor.frame.call('outline')).toEqual([
    { tagName: 'h2', textContent: 'Scene' },
    { tagName: 'div', textContent: 'INT. HALL 007' },
  ])
})

test('the host inserts elements', async ({ editor }) => {
  const cases: [kind: string, value: string, saved: string][] = [
    ['sceneHeading', 'EXT. ROAD', 'ab\n\nEXT. ROAD \n\ncd'],
    ['sceneheading', '', 'abcd'],
    ['character', '', 'ab\n\nCHARACTER\n  \n\ncd'],
    ['transition', '', 'ab\n\nFADE TO:\n\ncd'],
    ['h2', '<b>', '## ab<b>cd'],
    ['synopsis', '', 'ab\n= Synopsis...\ncd'],
    ['note', '', 'ab[[Note...]]cd'],
    ['boneyard', '', 'ab\n/*\nBoneyard...\n*/\ncd'],
    ['pagebreak', '', 'ab\n===\ncd'],
    ['content', '<em>x</em>', 'ab*x*cd'],
    ['table', '1.7', 'ab\n \t \t \ncd'],
  ]
  for (const [kind, value, saved] of cases) {
    await editor.load('abcd')
    // Position 1 is before the a, so 3 lies between b and c, and each row shows what becomes of ab
    // and cd.
    await editor.focus(3)
    await editor.frame.call('insert', kind, value)
    expect.soft(await editor.saved(), kind).toBe(saved)
  }
})

test('what the host inserts leaves names, numbers and selected words where they are', async ({
  editor,
  page,
}) => {
  const [hall, tom] = ['INT. HALL #1#', 'TOM\nNo.']
  // The x typed afterwards shows where the caret ends up. In the row with the note, Go. is
  // selected and yet stays, the note with its text 2 follows it, and x stands behind both.
  const cases: [line: string, key: string, kind: string, then: string][] = [
    ['INT. HALL', 'Home', 'pagebreak', `===\nx\n\n${hall}\n\nGo.\n\n${tom}\n\nEnd.`],
    ['INT. HALL', 'End', 'pagebreak', `${hall}\n\n===\nxGo.\n\n${tom}\n\nEnd.`],
    ['Go.', 'End', 'pagebreak', `${hall}\n\nGo.\n===\nx\n\n${tom}\n\nEnd.`],
    ['TOM', 'End', 'table', `${hall}\n\nGo.\n\n${tom}\n\nx\t \n \t \nEnd.`],
    ['Go.', 'Shift+Home', 'note', `${hall}\n\nGo.[[2]]x\n\n${tom}\n\nEnd.`],
    ['No.', 'Shift+Home', 'synopsis', `${hall}\n\nGo.\n\n${tom}\n\n= 2x\nEnd.`],
  ]
  for (const [line, key, kind, then] of cases) {
    await editor.load(`${hall}\n\nGo.\n\n${tom}\n\nEnd.`)
    await page.getByText(line, { exact: true }).click()
    await editor.type(`{End}{${key}}`)
    await editor.frame.call('insert', kind, '2', '2')
    await editor.type('x')
    expect.soft(await editor.saved(), `${kind} in ${line}`).toBe(then)
  }
})

test('the title page is exchanged as JSON, and bad JSON changes nothing', async ({ editor }) => {
  const { frame } = editor
  await editor.load('Go.')
  await frame.call('update', 'titlePage', '{"Title":"<p>A</p><p><em>B</em></p>"}', 'html')
  expect(await frame.last('dirty')).toEqual({ dirtyState: true })
  await frame.call('update', 'titlepage', await frame.call('titlePage', 'ast'), 'ast')
  for (const bad of ['null', '"text"', '{', '{"Title":1}']) {
    await frame.call('update', 'titlepage', bad, 'ast')
  }
  await frame.call('requestTitlePage', 'html')
  expect(await frame.last('titlePage')).toEqual({ val: '{"Title":"A<br><em>B</em>"}' })
  expect(await editor.saved()).toBe('Title: \n   A\n   *B*\n\n\nGo.')
})

test('a note is edited through the host', async ({ editor }) => {
  await editor.load('[[one]] and [[two]]')
  const note = editor.surface.locator('[data-type=note]').first()
  await note.getByRole('button').click()
  expect(await editor.frame.last('open')).toEqual({ what: 'note', val: 'one' })
  await expect(note).toHaveClass(/selectednode/)
  await editor.frame.call('update', 'note', 'draft')
  // The second update has to land in the same note as the first, while the other note keeps its
  // word.
  await editor.frame.call('update', 'note', 'first')
  await editor.type('!')
  expect(await editor.saved()).toBe('[[first]]! and [[two]]')
})

test('the menus unsing a line and edit a table', async ({ editor, page }) => {
  const states = () => editor.frame.last<ScreenplayActiveStates>('activeStates')
  await editor.load('MARY\n~La\n\na\tb')
  // Inside the block of a speech, 2 is the start of MARY. Four letters and two borders further on,
  // 8 is the start of the sung line.
  await editor.focus(2)
  await editor.frame.call('toggle', 'dual')
  expect((await states())?.character).toEqual({ active: true, dual: true })
  await editor.focus(8)
  await page.locator('.lyrics-menu button').click()
  await expect(page.locator('.lyrics-menu')).toHaveCount(0)
  expect((await states())?.dialogue).toEqual({ active: true, lyrics: false })

  await page.getByRole('cell', { name: 'a' }).click()
  await page.locator('.table-menu button').click()
  await page.getByTitle('Insert row below').click()
  expect(await editor.saved()).toBe('MARY ^\nLa\n\na\tb\n \t ')
})

test('a script of hardly anything but line ends is edited as its source', async ({ editor }) => {
  const script = 'BOB\nhi\n\n'.repeat(5000)
  await editor.load(`${script}x`)
  await editor.type('y')
  // Compared as a truth value, so that a failure does not print two texts of 40,000 characters.
  expect((await editor.saved()) === `${script}xy`).toBe(true)
})

test('a table of thousands of columns opens without delay, and takes keys', async ({ editor }) => {
  const row = 'x\t'.repeat(9000)
  const loading = editor.load(`${row}y`)
  await expect(editor.surface).toContainText('y')
  await loading
  await editor.type('z')
  // Behind a table, the end is the line below it.
  expect((await editor.saved()) === `${row}y\nz`).toBe(true)
})
