/*
 * Checks how toggle, insert, update and the editor's own menus and keys change a rich text
 * document. The usual path is to load HTML with setupText, set a selection, perform one operation
 * and compare the HTML from stored, often over a table of cases. Soft expectations let the
 * remaining rows run after one fails. Some tests reach the Tiptap editor through its DOM element,
 * because they need exact document positions; the later ones look at focus, previews and the
 * messages sent to the host.
 */
import type { TiptapEditorHTMLElement } from '@tiptap/core'
import { caretAfter, expect, p, select, stored, test } from '../frames/wordPage'

/**
 * Whatever follows the key is passed on as the values of the call. The rows below use two at most,
 * which is why the loop reads just first and second.
 */
type Operation = [name: 'toggle' | 'insert' | 'update', key: string, ...values: string[]]

const ul = (item: string) => `<ul><li>${item}</li></ul>`
const LINKED = '<a href="https://a.test">one</a> two'

test('toggle, insert and update act on the selection', async ({ openWord }) => {
  const word = await openWord()
  // These rows run with the word "one" selected. 'constructor' is a name that every plain object
  // inherits, so looking it up carelessly would find a function; it must change nothing. A
  // javascript address is refused even when a space and a tab disguise it, and then the link's
  // text is not inserted either. Where "one" has a list nested below it, only its own line changes
  // and the nested items stay a list.
  const overOne: [before: string, Operation, after: string][] = [
    ['one', ['toggle', 'H2'], '<h2>one</h2>'],
    ['one', ['toggle', 'codeBlock'], '<pre><code>one</code></pre>'],
    ['one', ['toggle', 'del'], p('<s>one</s>')],
    ['one', ['toggle', 'constructor'], p('one')],
    ['<h2>one</h2>', ['toggle', 'blockquote'], `<blockquote>${p('one')}</blockquote>`],
    [`<blockquote>${p('one')}</blockquote>`, ['toggle', 'p'], p('one')],
    [`<blockquote>${p('one')}</blockquote>`, ['toggle', 'h2'], '<h2>one</h2>'],
    [
      ul('one' + ul('two')),
      ['toggle', 'blockquote'],
      `<blockquote>${p('one')}</blockquote>${ul('two')}`,
    ],
    [ul('a' + ul('one' + ul('two'))), ['toggle', 'h2'], `${ul('a')}<h2>one</h2>${ul('two')}`],
    ['one', ['toggle', 'task'], '<ul class="task"><li>one</li></ul>'],
    ['one', ['toggle', 'mark', 'red'], p('<span style="background-color: red;">one</span>')],
    ['one', ['toggle', 'color', 'red'], p('<span style="color: red;">one</span>')],
    ['<span style="color: red">one</span>', ['toggle', 'color'], p('one')],
    ['one two', ['toggle', 'a', 'https://a.test'], p(LINKED)],
    ['one', ['toggle', 'a', ' java\tscript:alert(1)'], p('one')],
    ['one', ['insert', 'a', 'javascript:alert(1)', 'x'], p('one')],
    ['one', ['insert', 'a', 'rideva://view/a/b', 'x'], p('<a href="rideva://view/a/b">x</a>')],
    ['one', ['insert', 'img', '/a.png', '007'], p('<img src="/a.png" alt="007">')],
    ['one', ['insert', 'img', 'data:image/png;base64,AA'], p('one')],
    ['one', ['insert', 'content', '<b>new</b>'], p('<strong>new</strong>')],
    ['one', ['update', 'tex', 'x'], p('one')],
  ]
  // Here the caret merely stands behind "on". A new link then uses its address as its text and
  // splits the word, while an existing link is changed or removed as a whole. The blanks in ' c
  // sharp' are taken out to give language-csharp.
  const afterOn: typeof overOne = [
    ['one', ['toggle', 'a', 'x:y'], p('on<a href="x:y">x:y</a>e')],
    [LINKED, ['toggle', 'a', 'https://a.test'], p('one two')],
    [LINKED, ['update', 'a', 'https://b.test'], p(LINKED.replace('a.test', 'b.test'))],
    [LINKED, ['update', 'a'], p('one two')],
    [
      '<pre>one</pre>',
      ['update', 'codeblock', ' c sharp', 'm=1'],
      '<pre meta="m=1"><code class="language-csharp">one</code></pre>',
    ],
  ]
  for (const row of [...overOne, ...afterOn]) {
    const [before, [name, key, first, second], after] = row
    await word.call('setupText', before, 'html')
    // The table a row came from decides how the text is selected. The lookup goes by identity,
    // which works because the spread copies references to the rows and not the rows.
    await (overOne.includes(row) ? select(word, 'one') : caretAfter(word, 'on'))
    await word.call(name, key, first, second)
    expect.soft(await stored(word), row[1].join(' ')).toBe(after)
  }

  // This kind of insert has to fail visibly for the caller, unlike the unknown toggle above, which
  // just leaves the text alone.
  await expect(word.call('insert', 'tex', 'x')).rejects.toThrow()
})

test('a style leaves alone the line that the selection only reaches', async ({ openWord }) => {
  const word = await openWord(p('one') + p('two'))
  const surface = word.page.locator('.text2')
  const list = (tag: string) => `<${tag}><li>one</li><li>two</li></${tag}>`
  // Every step starts from the result of the one before. The second 'ol' finds all lines numbered
  // already and therefore turns them back into paragraphs.
  const steps: [style: string, after: string][] = [
    ['h1', '<h1>one</h1>' + p('two')],
    ['h2', '<h2>one</h2><h2>two</h2>'],
    ['ul', list('ul')],
    ['ol', list('ol')],
    ['ol', p('one') + p('two')],
  ]
  for (const [step, [style, after]] of steps.entries()) {
    // The callback runs in the page and cannot see the variables of the test, so what it needs is
    // handed over as an argument.
    await surface.evaluate((element, isFirst) => {
      const { commands } = (element as TiptapEditorHTMLElement).editor!
      // The paragraph "one" takes up positions 0 to 5, so 6 is the start of "two". The selection
      // enters the second line without covering a letter of it, and h1 must leave that line alone.
      if (isFirst) commands.setTextSelection({ from: 1, to: 6 })
      else commands.selectAll()
    }, step === 0)
    await word.call('toggle', style)
    expect.soft(await stored(word), style).toBe(after)
  }
})

test('a style is given to each selected line, and taken from each', async ({ openWord, page }) => {
  const word = await openWord()
  const surface = page.locator('.text2')
  const tree = (list: string) =>
    `<${list}><li>b<${list}><li>c</li></${list}></li><li>d</li></${list}>`
  const quote = `<blockquote>${p('e')}${p('f')}</blockquote>`
  const mixed = `<h2>a</h2>${tree('ul')}${quote}${p('g')}`
  const tasks = `${p('a')}<ul class="task"><li data-checked="true">b</li></ul><hr>${p('g')}`
  // Makes one paragraph of each letter: 'ab' gives two. The test documents use one letter a line
  // so that expected results can be built this way.
  const lines = (text: string) => [...text].map(p).join('')
  // A style is given to all selected lines if some lack it, and the second toggle takes it from
  // all of them. slice(4, -5) cuts off the outer <ol> and </ol>, so that the items of the tree
  // join the list around them. A divider is no line and splits the new list or quote in two, ticks
  // are kept, and a quote that is only partly selected keeps its remaining line.
  const cases: [before: string, last: string, style: string, on: string, off: string][] = [
    [
      mixed,
      'g',
      'ol',
      `<ol><li>a</li>${tree('ol').slice(4, -5)}<li>e</li><li>f</li><li>g</li></ol>`,
      lines('abcdefg'),
    ],
    [
      mixed,
      'e',
      'ul',
      `<ul><li>a</li>${tree('ul').slice(4, -5)}<li>e</li></ul><blockquote>${p('f')}</blockquote>${p('g')}`,
      `${lines('abcde')}<blockquote>${p('f')}</blockquote>${p('g')}`,
    ],
    [
      tasks,
      'g',
      'task',
      '<ul class="task"><li>a</li><li data-checked="true">b</li></ul><hr><ul class="task"><li>g</li></ul>',
      `${lines('ab')}<hr>${p('g')}`,
    ],
    [tree('ul'), 'd', 'ol', tree('ol'), lines('bcd')],
    [mixed, 'g', 'h1', lines('abcdefg').replace(/p dir="auto"|p(?=>)/g, 'h1'), lines('abcdefg')],
    [
      `<ul><li>a<pre><code>b</code></pre></li></ul>`,
      'b',
      'blockquote',
      `<blockquote>${lines('ab')}</blockquote>`,
      lines('ab'),
    ],
    [
      tasks,
      'g',
      'blockquote',
      `<blockquote>${lines('ab')}</blockquote><hr><blockquote>${p('g')}</blockquote>`,
      `${lines('ab')}<hr>${p('g')}`,
    ],
    [quote + p('g'), 'g', 'blockquote', `<blockquote>${lines('efg')}</blockquote>`, lines('efg')],
  ]
  for (const [before, last, style, on, off] of cases) {
    await word.call('setupText', before, 'html')
    await surface.evaluate((element, last) => {
      const { commands, state } = (element as TiptapEditorHTMLElement).editor!
      let to = 0
      state.doc.descendants((node, position) => {
        // Each letter occurs once in its document, so its text node can be found by content.
        // Adding 1, the length of that text, puts the end of the selection behind it.
        if (node.text === last) to = position + 1
      })
      commands.setTextSelection({ from: 0, to })
    }, last)
    await word.call('toggle', style)
    expect.soft(await stored(word), style).toBe(on)
    await word.call('toggle', style)
    expect.soft(await stored(word), `${style} again`).toBe(off)
    // Two toggles are undone by two steps, so each must be a single entry in the history however
    // many lines it changed.
    await word.call('history', 'undo')
    await word.call('history', 'undo')
    expect.soft(await stored(word), `${style} undone`).toBe(before)
  }
  await word.call('setupText', tree('ul'), 'html')
  await select(word, 'c')
  // Extends the selection from "c", one level down, to the end of "d" in the outer list. Both
  // leave the list as headings and "b" stays behind in it.
  await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Shift+End')
  await word.call('toggle', 'h2')
  expect(await stored(word)).toBe(`<ul><li>b</li></ul><h2>c</h2><h2>d</h2>`)
})

test('selected items of several levels go up or down together, and no others', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const list = (...items: string[]) => `<ul><li>${items.join('</li><li>')}</li></ul>`
  // With a string as its pattern, replace changes the first match only, so just the outermost list
  // becomes a task list and lists nested in it stay plain.
  const tasks = (...items: string[]) => list(...items).replace('<ul>', '<ul class="task">')
  // The selection runs from "a" to "z"; the other letters show what is carried along. A nested "z"
  // moves with its parent and is not lifted twice, as in the row where "a" holds it. Tab does
  // nothing to items that begin their list, as they have no item before them to go under.
  // Shift+Tab on items of the top level turns them into paragraphs.
  const cases: [before: string, key: string, then: string][] = [
    [list('a' + list('b', 'z')), 'Shift+Tab', list('a', 'b', 'z')],
    [tasks('x' + list('a', 'z')), 'Shift+Tab', tasks('x', 'a', 'z')],
    [tasks('x', 'y' + list('a', 'z')), 'Tab', tasks('x', 'y' + list('a', 'z'))],
    [list('x' + list('a', 'b'), 'z'), 'Shift+Tab', list('x', 'a', 'b', 'z')],
    [list('x' + list('a' + list('z')), 'y'), 'Shift+Tab', list('x', 'a' + list('z'), 'y')],
    [list('a', 'z', 'x'), 'Shift+Tab', p('a') + p('z') + list('x')],
    [list('x', 'a' + list('b'), 'z'), 'Tab', list('x' + list('a' + list('b'), 'z'))],
    [list('x', 'y' + list('b', 'a'), 'z'), 'Tab', list('x', 'y' + list('b' + list('a'), 'z'))],
  ]
  for (const [before, key, then] of cases) {
    await word.call('setupText', before, 'html')
    await page.locator('.text2').evaluate((surface) => {
      const { commands, state } = (surface as TiptapEditorHTMLElement).editor!
      const places: Record<string, number> = {}
      state.doc.descendants(({ text }, position) => {
        if (text) places[text] = position
      })
      commands.setTextSelection({ from: places.a!, to: places.z! + 1 })
    })
    await page.keyboard.press(key)
    expect.soft(await stored(word)).toBe(then)
  }

  await word.call('setupText', list('x', 'a', 'z'), 'html')
  await caretAfter(word, 'a')
  // The selection ends at the very start of "z" and covers none of it, so Tab moves "a" alone.
  for (const key of ['Home', 'Shift+ArrowDown', 'Tab']) await page.keyboard.press(key)
  expect(await stored(word)).toBe(list('x' + list('a'), 'z'))

  await word.call('setupText', tasks('x' + list('a', 'b')), 'html')
  await caretAfter(word, 'a')
  // The second Enter, pressed in an empty item, lifts that item into the task list, where "b" is
  // typed. Backspace at the start of the older "b" then brings it up to the same level as a task.
  for (const key of ['Enter', 'Enter', 'b', 'ArrowDown', 'Home', 'Backspace'])
    await page.keyboard.press(key)
  expect(await stored(word)).toBe(tasks('x' + list('a'), 'b', 'b'))
})

test('typing goes on after a page break or a divider', async ({ openWord, page }) => {
  const word = await openWord()
  const list = (first: string) => `<ul><li>${first}</li><li>three</li></ul>`
  for (const [name, line] of [
    ['pagebreak', '<div style="page-break-after: always;"></div>'],
    ['hr', '<hr>'],
  ] as const) {
    // Text behind the caret moves below the line, and if a paragraph or list already follows, the
    // typed letter goes to its start. A new paragraph is made only where nothing follows.
    for (const [before, after] of [
      [p('one'), p('one') + line + p('x')],
      [p('onetwo'), p('one') + line + p('xtwo')],
      [p('one') + p('two'), p('one') + line + p('xtwo')],
      [p('one') + list('two'), p('one') + line + list('xtwo')],
    ] as const) {
      await word.call('setupText', before, 'html')
      await caretAfter(word, 'one')
      await word.call('insert', name)
      await page.keyboard.type('x')
      expect.soft(await stored(word), name).toBe(after)
    }
  }
})

test('what is inserted takes no selected picture away', async ({ openWord, page }) => {
  const picture = '<img src="https://example.org/a.png">'
  const word = await openWord(p(`one${picture}`) + p('two'))
  // A click selects the picture itself, and an insertion that replaced the selection would delete
  // it.
  await page.locator('.text2 img[src]').click()
  for (const name of ['hr', 'pagebreak', 'table', 'a', 'content']) {
    await word.call('insert', name, '1', '1')
    expect.soft(await stored(word), name).toContain(picture)
    await word.call('history', 'undo')
  }
})

test('a block is inserted behind the selected words', async ({ openWord, page }) => {
  const word = await openWord(p('one two') + ul('three'))
  // Beginnings of tags are enough here, since the rest of the markup does not matter to the test.
  const blocks = { hr: '<hr>', pagebreak: '<div style="page-break', table: '<table' }
  for (const [name, markup] of Object.entries(blocks)) {
    await select(word, 'one')
    await word.call('insert', name)
    expect.soft(await stored(word), name).toContain(p('one') + markup)
    await word.call('history', 'undo')

    await page.keyboard.press('ControlOrMeta+a')
    await word.call('insert', name)
    // With everything selected, nothing may be replaced, and the block may not land between the
    // paragraph and the list.
    expect.soft(await stored(word), name).toContain(p('one two') + '<ul><li>three')
    await word.call('history', 'undo')
  }
})

test('Escape closes the options of a table before it means the text', async ({
  openWord,
  page,
}) => {
  // The clock has to be installed before the editor opens, so that the timers of its menus run on
  // it.
  await page.clock.install()
  const word = await openWord()
  await word.call('insert', 'table', '2', '2')
  // They would close by themselves.
  await page.clock.pauseAt(Date.now() + 3_600_000)
  // The listener sits on the document, so a key that the menu keeps to itself never reaches it.
  // The handle refers to the live array, and each jsonValue call reads its present content.
  const heard = await page.evaluateHandle(() => {
    const keys: string[] = []
    document.addEventListener('keydown', ({ key }) => keys.push(key))
    return keys
  })
  // Escape is tried once with the focus left where the click put it, and once after F6 has moved
  // it to the tools.
  for (const way of [['Escape'], ['F6', 'Escape']]) {
    await page.getByTitle('Table options').click()
    await expect(page.getByTitle('Align centre')).toBeVisible()
    for (const key of way) await page.keyboard.press(key)
    await expect(page.getByTitle('Table options')).toBeVisible()
    expect(await heard.jsonValue()).not.toContain('Escape')
  }
  // With the options closed, the same key is no longer held back.
  await page.keyboard.press('Escape')
  expect(await heard.jsonValue()).toContain('Escape')
})

test('a table that is wider than the page has its menu at each cell', async ({
  openWord,
  page,
}) => {
  const cells = Array.from({ length: 30 }, (_, index) => `<td>cell${index}</td>`)
  const word = await openWord(`<table><tr>${cells.join('')}</tr></table>`)
  for (const cell of ['cell0', 'cell29']) {
    await caretAfter(word, cell)
    // Being in the viewport is a matter of place alone, which an element with hidden visibility
    // can meet as well; hence the second check.
    await expect(page.getByTitle('Table options')).toBeInViewport()
    await expect(page.getByTitle('Table options')).toBeVisible()
  }
})

test('a table is edited from its menu', async ({ openWord, page }) => {
  await page.clock.install()
  const word = await openWord()
  // Gives one string for each row, with the first letter of each cell's alignment or a dash: '--c'
  // is a row of three whose last cell is centred.
  const alignments = () =>
    page
      .locator('tr')
      .evaluateAll((rows) =>
        rows.map((row) =>
          [...row.children].map((c) => c.getAttribute('align')?.[0] ?? '-').join(''),
        ),
      )
  // The menu folds after a while, which on a slow machine may be at any moment.
  const press = (title: string) =>
    expect(async () => {
      // If the tools are unfolded already, there may be no such button. The optional click then
      // does nothing, where a normal click would wait for it.
      await page.getByTitle('Table options').evaluateAll((all: HTMLElement[]) => all[0]?.click())
      // The short timeout lets a try fail quickly if the menu folds in between, and toPass then
      // starts again by unfolding it.
      await page.getByTitle(title).click({ timeout: 2500 })
    }).toPass()

  // The fraction is dropped and the word that is no number falls back to a default, which gives
  // two rows of three cells. Two Tabs then lead to the third column, and aligning one cell aligns
  // the whole column.
  await word.call('insert', 'table', '2.9', 'many')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Tab')
  await press('Align centre')
  expect(await alignments()).toEqual(['--c', '--c'])
  await expect(page.getByTitle('Delete row')).toHaveCount(0)

  await page.keyboard.press('Tab')
  await page.keyboard.type('cell')
  await press('Insert row above')
  await expect(page.getByTitle('Align centre')).toHaveCount(0)
  // Removes the column at the caret and not a single cell: the three rows go from three cells to
  // two, and the centred column becomes the second.
  await word.call('remove', 'td')
  expect(await alignments()).toEqual(['-c', '-c', '-c'])
  await expect(page.getByTitle('Table options')).toBeVisible()
  for (const key of ['F6', 'Tab', 'Enter']) await page.keyboard.press(key)
  await expect(page.getByRole('toolbar')).toBeFocused()
  // A key too many deletes nothing.
  await page.keyboard.press('Tab')
  const harmless = page.getByTitle('Insert column before')
  await expect(harmless).toBeFocused()
  // Longer than the tools are shown to the mouse.
  await page.clock.fastForward(10_000)
  await expect(harmless).toBeFocused()
  // Letters typed while a tool has the focus go into the text, and the focus follows them.
  await page.keyboard.type('typed on a tool')
  expect(await stored(word)).toContain('typed on a tool')
  await expect(page.locator('.text2')).toBeFocused()
  await expect(page.getByTitle('Table options')).toBeVisible()
  // The same keys again, while the tools are still unfolded.
  await press('Insert row below')
  for (const key of ['F6', 'Tab']) await page.keyboard.press(key)
  await expect(page.getByTitle('Table options')).toBeFocused()
  await page.keyboard.press('Escape')

  await word.call('configureEditable', false)
  await expect(page.getByRole('toolbar')).toHaveCount(0)
  await word.call('configureEditable', true)
  const whole = await stored(word)
  await press('Delete table')
  expect(await stored(word)).toBe('')
  await page.keyboard.press('ControlOrMeta+z')
  expect(await stored(word)).toBe(whole)

  // Deleting a table at the top must leave an empty paragraph in its place, or the next word would
  // be typed into the heading.
  await word.call('setupText', '<table><tr><td>cell</td></tr></table><h2>below</h2>', 'html')
  await caretAfter(word, 'cell')
  await press('Delete table')
  await page.keyboard.type('word')
  expect(await stored(word)).toBe(`${p('word')}<h2>below</h2>`)
})

test('blocks pasted, inserted or typed in a cell leave the table whole', async ({
  openWord,
  page,
}) => {
  const word = await openWord('<table><tr><td>one</td><td>two</td></tr></table><p>end</p>')
  await caretAfter(word, 'two')
  // Inside a cell, Enter makes a line break and the dashes stay text, where a divider would break
  // up the cell.
  await page.keyboard.type('\n--- ')
  await caretAfter(word, 'one')
  await page.locator('.text2').evaluate((surface) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/html', '<p>a</p><ul><li><b>b</b></li></ul>')
    surface.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
  })
  // The caret is still in the cell, so the divider has to go below the whole table.
  await word.call('insert', 'hr')

  // Drops the colspan and rowspan attributes of 1, which say nothing about the content.
  expect((await stored(word)).replace(/ \w+span="1"/g, '')).toBe(
    '<table><tbody><tr><td><p>onea<br><strong>b</strong></p></td><td><p>two<br>--- </p></td></tr></tbody></table>' +
      `<hr>${p('end')}`,
  )
})

test('a drawing without a size of its own is seen', async ({ openWord, page }) => {
  // The drawing has a viewBox but neither width nor height, so the browser is given proportions
  // and no size, and the picture could end up with an empty box.
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 1" />'
  await openWord(`<p><img src="data:image/svg+xml,${encodeURIComponent(svg)}"></p>`)
  await expect(page.locator('.text2 img[src]')).toBeVisible()
})

test('the menus of links and photos hide no words', async ({ openWord, page }) => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200" />'
  const photo = `<img src="data:image/svg+xml,${encodeURIComponent(svg)}">`
  const word = await openWord(`<p>${LINKED}</p>${p('two')}<p>${photo}</p>${p('three')}`)
  const menu = page.getByRole('toolbar')
  // The paragraph of the photo is left out, as its menu may lie over the photo but not over words.
  const texts = page.locator('.text2 p').filter({ hasNot: page.locator('img') })
  const choices = [() => caretAfter(word, 'on'), () => page.locator('.text2 img[src]').click()]
  for (const choose of choices) {
    await choose()
    await expect(menu).toBeVisible()
    const own = (await menu.boundingBox())!
    for (const text of await texts.all()) {
      const line = (await text.boundingBox())!
      // A menu is clear of a line if it starts to the right of it, below it or above it. For a
      // line at y 100 with a height of 20, a menu at y 120 passes, and one at y 110 passes only if
      // it is beside the line.
      const isBeside = own.x >= line.x + line.width
      const isApart = own.y >= line.y + line.height || own.y + own.height <= line.y
      expect.soft(isBeside || isApart).toBe(true)
    }
  }
})

test('links, pictures and code blocks ask the host for their dialogs', async ({
  openWord,
  page,
}) => {
  const code = '<pre meta="m"><code class="language-abc">X:1\nK:C\nCDE</code></pre>'
  const word = await openWord(`<p>${LINKED} <img src="gone.png" alt="A"></p>${code}`)

  await caretAfter(word, 'on')
  for (const key of ['F6', 'Tab', 'Enter']) await page.keyboard.press(key)
  // The file cannot be loaded, and the picture must remain selectable and editable all the same.
  await page.locator('img.mediaFail').click()
  // Titles match by substring unless told otherwise, so exact keeps out longer ones that contain
  // the word.
  await page.getByTitle('Edit', { exact: true }).click()
  await page.getByTitle('Delete').click()
  await page.getByRole('button', { name: 'abc' }).click()
  expect(await word.sent('open')).toEqual([
    { what: 'a', val: 'https://a.test' },
    { what: 'img', val: 'gone.png', val2: 'A' },
    { what: 'lang', val: 'abc', val2: 'm' },
  ])
  expect(await stored(word)).toBe(p(`${LINKED} `) + code)

  await page.getByTitle('Show preview').click()
  await expect(page.locator('.diagram svg')).toBeVisible()
  await expect(page.locator('pre code')).toBeHidden()
  // A new language ends the preview and shows the code again.
  await word.call('update', 'codeblock', 'chordpro')
  await expect(page.locator('pre code.language-chordpro')).toBeVisible()
})

test('a chemical structure is drawn, and one of far more rings or atoms than any says so', async ({
  openWord,
  page,
}) => {
  const block = (formula: string) => `<pre><code class="language-smiles">${formula}</code></pre>`
  // The first is a single ring and has to be drawn. The second has sixty rings, or 360 atoms, and
  // the third 3000 atoms in a chain, so two alerts are expected.
  const formulas = ['c1ccccc1', 'c1ccccc1'.repeat(60), 'C'.repeat(3000)]
  await openWord(formulas.map(block).join(''))
  for (const index of [0, 1, 2]) await page.getByTitle('Show preview').nth(index).click()
  await expect(page.locator('.diagram svg line').first()).toBeVisible()
  await expect(page.getByRole('alert').getByText('too large')).toHaveCount(2)
})

test('the first tune of a book is drawn, and one of far more bars than any says so', async ({
  openWord,
  page,
}) => {
  // Each repeated line holds two bars, hence the division, and the count should be even. The blank
  // line at the end closes the tune, so another can follow in the same source.
  const tune = (bars: number) => `X:1\nK:C\n${'CDEF|GABc|\n'.repeat(bars / 2)}\n`
  const sources = [tune(8) + tune(20_000), tune(20_000)]
  const blocks = sources.map((code) => `<pre><code class="language-abc">${code}</code></pre>`)
  await openWord(blocks.join(''))
  for (const index of [0, 1]) await page.getByTitle('Show preview').nth(index).click()
  await expect(page.locator('.diagram svg path').first()).toBeVisible()
  // This expects exactly one alert, so the first block, whose second tune is just as long, must
  // not raise any.
  await expect(page.getByRole('alert')).toHaveText('The tune is too long')
})

test('a key on a tool in the text leaves the caret where it was', async ({ openWord, page }) => {
  const word = await openWord(`<pre><code class="language-js">one</code></pre>${p('end')}`)
  await caretAfter(word, 'one')
  for (const key of ['F6', 'Tab', 'Enter']) await page.keyboard.press(key)
  expect(await word.sent('open')).toEqual([{ what: 'lang', val: 'js', val2: '' }])
  await word.call('update', 'codeblock', 'ts')
  // No click comes before this key: the focus has to return to the code by itself, with the caret
  // still behind "one".
  await page.keyboard.type('!')
  expect(await stored(word)).toBe(`<pre><code class="language-ts">one!</code></pre>${p('end')}`)
})

test('the outline, the linter and the analyses answer', async ({ openWord, page }) => {
  const word = await openWord('<h1> The cat </h1><p>The cat was bitten.</p>')
  await word.call('requestOutline')
  await Promise.all([word.call('lint'), word.call('analyze'), word.call('wordDensity')])

  expect(await word.last('outline')).toEqual([{ tagName: 'h1', textContent: 'The cat' }])
  // The six words have 21 letters, which makes 3.5 a word. The heading counts as a sentence of its
  // own, so 2 and 4 words average 3.
  expect(await word.last('analyze')).toMatchObject({ wordLength: 3.5, sentenceLength: 3 })
  expect(await word.last('density')).toMatchObject({ total: 6 })
  expect(await word.last('lint')).toMatchObject([{ reason: expect.stringContaining('passive') }])

  await word.call('configureLinter', true)
  await expect(page.locator('.lintSuggestion')).toHaveText('was bitten')
  await word.call('configureLinter', false)
  await expect(page.locator('.lintSuggestion')).toHaveCount(0)
  // The marks of the linter are not part of the text, so showing and removing them must not count
  // as a change.
  expect(await word.sent('dirty')).toEqual([])
})

test('the keys go from one check box to the next, tick them, and words go to the caret', async ({
  openWord,
  page,
}) => {
  const word = await openWord('<ul class="task"><li>one</li><li>two</li><li>three</li></ul>')
  await caretAfter(word, 'three')
  const boxes = page.getByRole('checkbox')
  // Space ticks the first two boxes. The Enter that follows leaves the second one ticked, and the
  // last Tab goes on to the third.
  for (const key of ['F6', 'Tab', 'Space', 'Tab', 'Space', 'Enter', 'Tab']) {
    await page.keyboard.press(key)
  }
  await expect(boxes.nth(2)).toBeFocused()
  await page.keyboard.press('Shift+Tab')
  await expect(boxes.nth(1)).toBeFocused()
  const ticked = '<li data-checked="true">one</li><li data-checked="true">two</li>'
  expect(await stored(word)).toBe(`<ul class="task">${ticked}<li>three</li></ul>`)
  // The box still has the focus, but the words go to the caret behind "three". The spaces among
  // them are text by then and no longer untick the box.
  await page.keyboard.type(', or four')
  expect(await stored(word)).toBe(`<ul class="task">${ticked}<li>three, or four</li></ul>`)
})
