/*
 * Checks how tables behave in the editor frame when cells are pasted, cut, dragged, selected and
 * walked through by key. Tables are written as short strings such as "a b / c d": `tableOf` turns
 * one into HTML for `setupText` or the clipboard, and `cellsOn` reads the page back into the same
 * form. Many tests type "!" at the end, so that the expected string also shows where the caret was
 * left. The paragraph "end" gives most documents a line below the table.
 */
import { caretAfter, expect, paste, stored, test, type WordFrame } from '../frames/wordPage'

/**
 * Rows are split at " / " and cells at spaces, and "_" is an empty cell: "a _ / c d" gives two
 * rows, the first with "a" and an empty cell. A cell can't contain a space.
 */
const tableOf = (rows: string) =>
  `<table>${rows
    .split(' / ')
    .map(
      (row) =>
        `<tr>${row.replace(/[^\s_]+|_/g, (cell) => `<td>${cell.replace('_', '')}</td>`)}</tr>`,
    )
    .join('')}</table>`

/** As `tableOf` takes them, with "|" between the lines of a cell. */
const cellsOn = ({ page }: WordFrame) =>
  page.locator('tr').evaluateAll((rows) => {
    // A cell with the lines "two" and "three" reads "two|three".
    const linesOf = (cell: Element) => (cell as HTMLElement).innerText.trim().replace(/\n/g, '|')
    return rows
      .map((row) => [...row.children].map((it) => linesOf(it) || '_').join(' '))
      .join(' / ')
  })

test('what is pasted in a table goes into its cells, and the next letter behind it', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const html = (rows: string) => ({ 'text/html': tableOf(rows) })
  const text = (lines: string) => ({ 'text/plain': lines })
  const [toRight, down] = ['Shift+ArrowRight', 'Shift+ArrowDown']
  // `select` is pressed after the caret is placed and extends the selection to a second cell.
  // Pasted cells may enlarge the table: two rows of two put at "d" add a row and a column. A
  // single cell or line fills all the selected cells, several lines go one to a cell, and lines
  // left over join the last one.
  const cases: [caret: string, copied: Record<string, string>, then: string, select?: string][] = [
    ['a', html('p q'), 'p q! / c d'],
    ['d', html('p q / r s'), 'a b _ / c p q / _ r s!'],
    ['a', html('p'), 'ap! b / c d'],
    ['a', { 'text/html': '<table><tr><td colspan="2">p</td></tr></table>' }, 'ap! b / c d'],
    ['a', html('p'), 'p p! / c d', toRight],
    ['a', html('p q / r s / t u'), 'p q / r s / t u!', toRight],
    ['a', text('one'), 'one one! / c d', toRight],
    ['a', text('one\ntwo\n'), 'one two! / c d', toRight],
    ['a', text('one\ntwo\nthree'), 'one b / two|three! d', down],
    ['a', text('p\tq\r\nr\t\r\n'), 'p q / r !', toRight],
    ['a', { 'text/html': '<ul><li>one</li><li>two</li></ul>' }, 'one two! / c d', toRight],
  ]
  for (const [caret, copied, then, select] of cases) {
    // The document is set anew for each case, so no case sees what the one before it pasted.
    await word.call('setupText', `${tableOf('a b / c d')}<p>end</p>`, 'html')
    await caretAfter(word, caret)
    if (select) await page.keyboard.press(select)
    await paste(word, copied)
    await page.keyboard.type('!')
    // Soft, so that one failing case doesn't hide the others; the message names what was pasted.
    expect.soft(await cellsOn(word), JSON.stringify(copied)).toBe(then)
  }
})

test('what is written over some cells stands in the first of them', async ({ openWord, page }) => {
  const word = await openWord()
  // The same two cells are selected forwards from "a" and backwards from "b". In both directions
  // the text belongs in the first cell, not in the one the selection began in.
  for (const [caret, ...way] of [
    ['a', 'Shift+ArrowRight'],
    ['b', 'Home', 'Shift+ArrowLeft'],
  ] as const) {
    // `type` sends key events while `insertText` sends only the input, as an input method does, so
    // both ways in are covered.
    for (const write of ['type', 'insertText'] as const) {
      await word.call('setupText', `${tableOf('a b / c d')}<p>end</p>`, 'html')
      await caretAfter(word, caret)
      for (const key of way) await page.keyboard.press(key)
      await page.keyboard[write]('new')
      expect.soft(await cellsOn(word)).toBe('new _ / c d')
    }
  }
})

test('a cell that is dragged into another one is its text', async ({ openWord, page }) => {
  const word = await openWord(`${tableOf('one two / six ten')}<p>end</p>`)
  // Presses on the first word and passes over the others. The pointer stops one pixel into each,
  // so a drop lands before the word's first letter.
  const drag = async (...words: string[]) => {
    await page.getByText(words[0]!).hover()
    await page.mouse.down()
    for (const text of words.slice(1))
      await page.getByText(text).hover({ position: { x: 1, y: 9 } })
    await page.mouse.up()
  }
  // Going out to the next cell and back leaves one whole cell selected, which the second drag then
  // picks up.
  await drag('one', 'two', 'one')
  await expect(page.locator('.selectedCell')).toHaveCount(1)
  await drag('one', 'two', 'ten')
  // "one" arrives as plain words in front of "ten"; the row gets no new cell and the cell it left
  // stays, empty.
  expect(await cellsOn(word)).toBe('_ two / six oneten')
})

test('cells that were cut can be pasted back', async ({ openWord, page }) => {
  const word = await openWord(`${tableOf('a b c / d e f')}<p>end</p>`)
  await caretAfter(word, 'a')
  await page.keyboard.press('Shift+ArrowRight')
  // A cut event made by hand carries its own `DataTransfer`, which can be read as soon as the
  // dispatch returns, without the system clipboard.
  const [html = '', text] = await page.locator('.text2').evaluate((surface) => {
    const clipboardData = new DataTransfer()
    surface.dispatchEvent(new ClipboardEvent('cut', { clipboardData }))
    return ['text/html', 'text/plain'].map((type) => clipboardData.getData(type))
  })
  expect(await cellsOn(word)).toBe('_ _ c / d e f')
  expect(text).toBe('a\tb')
  // The caret hasn't been moved since the cut, so the two cells have to fill the places they came
  // from.
  await paste(word, { 'text/html': html })
  expect(await cellsOn(word)).toBe('a b c / d e f')

  await caretAfter(word, 'end')
  // Enter makes an empty line for the table to take. The element right after "end" must then be
  // the table with its two cells, not that line.
  await page.keyboard.press('Enter')
  await paste(word, { 'text/html': html })
  const cellsBelow = (line: Element) => line.nextElementSibling!.querySelectorAll('td').length
  expect(await page.getByText('end').evaluate(cellsBelow), 'no empty line above them').toBe(2)
})

test('a drag from a cell moves its words and no other cell', async ({ openWord, page }) => {
  const word = await openWord(`${tableOf('a b c / d e f')}<p>end</p>`)
  const place = (text: string) => page.getByText(text, { exact: true })
  const drag = async (from: string, to: string) => {
    await place(from).hover({ position: { x: 3, y: 10 } })
    await page.mouse.down()
    // Two moves over the target, since browsers may not report a drag over an element after only
    // one.
    for (const x of [1, 2]) await place(to).hover({ position: { x, y: 10 } })
    await page.mouse.up()
  }
  // Three clicks select the words of the cell, so this drag moves text: "c" ends up before "d".
  await place('c').click({ clickCount: 3 })
  await drag('c', 'd')
  expect(await cellsOn(word)).toBe('a b _ / cd e f')
  await place('end').click()

  // One that begins in selected cells selects others.
  await drag('a', 'b')
  await drag('b', 'e')
  expect(await cellsOn(word)).toBe('a b _ / cd e f')
  // Shows what the last drag selected: "b" and "e" are emptied, while "a", which was selected
  // before, keeps its text.
  await page.keyboard.press('Delete')
  expect(await cellsOn(word)).toBe('a _ _ / cd _ f')
})

test('a cut from a cell on into the text below it is pasted back whole', async ({
  openWord,
  page,
}) => {
  const word = await openWord(`${tableOf('a tea')}<p>Monday was fine</p>`)
  await caretAfter(word, 'Monday ')
  // The selection runs from the middle of the paragraph up into the table, so cut and paste cross
  // its border.
  for (const key of ['Shift+ArrowUp', 'ControlOrMeta+x', 'ControlOrMeta+v'])
    await page.keyboard.press(key)
  // Any white space will do between the words, as the paste may bring a line break or another kind
  // of space.
  expect(await page.locator('.text2').innerText()).toMatch(/Monday\s+was fine/)

  // A paragraph with a picture and no words is easily taken for empty, so the picture is looked
  // for in the stored text.
  await word.call('setupText', `${tableOf('a tea')}<p><img src="b.png"></p><p>c</p>`, 'html')
  await caretAfter(word, 'tea')
  for (const key of ['Shift+ArrowDown', 'Shift+End', 'ControlOrMeta+x', 'ControlOrMeta+v'])
    await page.keyboard.press(key)
  expect(await stored(word)).toContain('src="b.png"')
})

test('a selection by key takes in a table on its way, or ends with the one it began in', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  // From "one", two presses down reach the table and take it in whole: "!" replaces "two" and the
  // table, and "six" moves up, giving "one!six". From "b" the selection never leaves the table, so
  // only "b" and "d" are emptied.
  const cases: [caret: string, key: string, times: number, then: string][] = [
    ['one', 'ArrowDown', 2, 'one!six'],
    ['one', 'ArrowDown', 3, 'one!'],
    ['six', 'ArrowUp', 2, 'one!'],
    ['two', 'ArrowRight', 1, 'one two!six'],
    ['b', 'ArrowDown', 3, 'one two a ! c _ six'],
  ]
  for (const [caret, key, times, then] of cases) {
    await word.call('setupText', `<p>one</p><p>two</p>${tableOf('a b / c d')}<p>six</p>`, 'html')
    await caretAfter(word, caret)
    for (let press = 0; press < times; press++) await page.keyboard.press(`Shift+${key}`)
    await page.keyboard.type('!')
    // Paragraphs inside cells are found too, so a table that survived shows up here cell by cell,
    // with "_" for an empty one.
    const lines = await page.locator('.text2 p').allInnerTexts()
    expect.soft(lines.map((line) => line.trim() || '_').join(' '), `${caret} ${key}`).toBe(then)
  }
})

test('words are pasted above a table to which an arrow was held', async ({ openWord, page }) => {
  const word = await openWord(`${tableOf('a b')}<p>end</p>`)
  // The first key selects "end", which relies on the caret standing behind it when the document
  // opens. The arrows are pressed on at the very top, where there is no line above the table until
  // the paste makes one.
  const keys = ['Shift+Home', 'ControlOrMeta+c', 'ControlOrMeta+Home', ...Array(4).fill('ArrowUp')]
  for (const key of [...keys, 'ControlOrMeta+v']) await page.keyboard.press(key)
  await expect(page.locator('.text2 > p')).toHaveText(['end', 'end'])
  expect(await stored(word)).toMatch(/^<p[^>]*>end</)
})

test('each row keeps its cells when words of two are deleted', async ({ openWord, page }) => {
  const word = await openWord(`${tableOf('a b / c d / e f')}<p>end</p>`)
  await caretAfter(word, 'b')
  // The selection goes from "b" into the second row. Deleting empties all four cells but must not
  // remove or join any.
  for (const key of ['Control+Shift+ArrowDown', 'Delete']) await page.keyboard.press(key)
  expect(await cellsOn(word)).toBe('_ _ / _ _ / e f')
})

test('the menu of a table hides no words of its next row', async ({ openWord, page }) => {
  const word = await openWord(`${tableOf('a b / c d')}<p>end</p>`)
  // Each string is taken apart into its two letters: the caret goes behind "a" and the click to
  // "c" below it, then "b" and "d".
  for (const [written, next] of ['ac', 'bd']) {
    await caretAfter(word, written!)
    await expect(page.getByRole('toolbar', { name: 'Table options' })).toBeVisible()
    const box = (await page.getByText(next!, { exact: true }).boundingBox())!
    // A click at a position hits whatever lies on top there. If the menu covered the word, "!"
    // would not end up in its cell.
    await page.mouse.click(box.x + 2, box.y + box.height / 2)
    await page.keyboard.press('End')
    await page.keyboard.type('!')
  }
  expect(await cellsOn(word)).toBe('a b / c! d!')
})

test('quick presses on "Delete column" delete one', async ({ openWord, page }) => {
  const word = await openWord(`${tableOf('a b c d / e f g h')}<p>end</p>`)
  await caretAfter(word, 'b')
  for (const key of ['F6', 'Tab', 'Enter']) await page.keyboard.press(key)
  await page.getByRole('button', { name: 'Delete column' }).focus()
  // The presses follow each other without a wait. Of four columns three must remain, so the second
  // and third press may not delete more.
  for (let press = 0; press < 3; press++) await page.keyboard.press('Enter')
  await expect(page.locator('tr').first().locator('td')).toHaveCount(3)
})

test('the next letter stays in a pasted table, whatever follows it', async ({ openWord, page }) => {
  const word = await openWord()
  const inList = '<ul><li>a</li><li>b</li></ul>'
  // The place is where the caret stands behind "a": at the end of a line, within a word, in a list
  // or in a quotation. `above` is a paragraph copied along with the table.
  const cases: [place: string, above?: string][] = [
    ['<p>a</p>'],
    ['<p>ab</p>', '<p>one</p>'],
    [inList],
    [inList, '<p>one</p>'],
    ['<blockquote><p>a</p></blockquote>'],
  ]
  for (const [place, above = ''] of cases) {
    await word.call('setupText', `${place}<p>end</p>`, 'html')
    await caretAfter(word, 'a')
    await paste(word, { 'text/html': above + tableOf('p q / r s') })
    await page.keyboard.type('!')
    expect.soft(await cellsOn(word), above + place).toBe('p q / r s!')
  }
})

test('cells that are pasted over words above a table and some of its own replace just these', async ({
  openWord,
  page,
}) => {
  const word = await openWord(`<p>up here</p>${tableOf('abc d / e f')}<p>end</p>`)
  await caretAfter(word, 'up ')
  // Stretches the selection from behind "up " to behind the first letter of the first cell, so it
  // covers "here" and the "a" of "abc".
  await page.locator('.text2').evaluate((surface) => {
    const cell = document.createTreeWalker(surface.querySelector('td')!, NodeFilter.SHOW_TEXT)
    getSelection()!.extend(cell.nextNode()!, 1)
  })
  await paste(word, { 'text/html': tableOf('p q / r s') })
  await page.keyboard.type('!')
  await expect(page.locator('.text2 > p').first()).toHaveText('up')
  // The pasted rows come before the old ones, and of the old table only that "a" is gone.
  expect(await cellsOn(word)).toBe('p q / r s! / bc d / e f')
})

test('merged cells stay merged under what is pasted', async ({ openWord, page }) => {
  const word = await openWord()
  const merged =
    '<p>start</p><table><tr><td rowspan="2">a</td><td>b</td></tr><tr><td>c</td></tr>' +
    '<tr><td colspan="2">d</td></tr></table><p>end</p>'
  // A merged cell is read once, in the row it starts in, so the second row shows just "c". Pasting
  // two rows at "c" puts "q" into the wide cell, which stays one. Two cells side by side at "d"
  // both go into it, as two lines.
  const cases: [caret: string, copied: string, then: string][] = [
    ['c', 'p / q', 'a b / p / q!'],
    ['c', 'p q', 'a b _ / p q! / d _'],
    ['d', 'p q', 'a b / c / p|q!'],
  ]
  for (const [caret, copied, then] of cases) {
    await word.call('setupText', merged, 'html')
    await caretAfter(word, caret)
    await paste(word, { 'text/html': tableOf(copied) })
    await page.keyboard.type('!')
    expect.soft(await cellsOn(word)).toBe(then)
    await expect.soft(page.locator('.text2 > p')).toHaveText(['start', 'end'])
  }
})

test('an arrow goes on from Hebrew words to the next cell', async ({ openWord, page }) => {
  const word = await openWord(`${tableOf('שלום תודה')}<p>end</p>`)
  await caretAfter(word, 'שלום')
  // Hebrew runs from right to left, so the left arrow moves forward, from the end of the first
  // word to the start of the second cell. The right arrow later leads back.
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('!')
  expect(await cellsOn(word)).toBe('שלום !תודה')
  await page.keyboard.press('Home')
  await page.keyboard.press('ArrowRight')
  await page.keyboard.type('?')
  expect(await cellsOn(word)).toBe('שלום? !תודה')
})

test('up and down lead into the nearest cell of a table', async ({ openWord, page }) => {
  const word = await openWord()
  // A line wide enough to have its start over the first column and its end over the second, yet it
  // must not wrap, since one press from "first" has to reach the table.
  const line = (start: string, end: string) => `<p>${start}${' and on'.repeat(9)} ${end}</p>`
  const cases: [caret: string, key: string, then: string][] = [
    ['below', 'ArrowUp', 'a b / c! d'],
    ['last', 'ArrowUp', 'a b / c d!'],
    ['first', 'ArrowDown', 'a! b / c d'],
    ['above', 'ArrowDown', 'a b! / c d'],
  ]
  for (const [caret, key, then] of cases) {
    const text = line('first', 'above') + tableOf('a b / c d') + line('below', 'last')
    await word.call('setupText', text, 'html')
    await caretAfter(word, caret)
    await page.keyboard.press(key)
    await page.keyboard.type('!')
    expect.soft(await cellsOn(word), caret).toBe(then)
  }
})
