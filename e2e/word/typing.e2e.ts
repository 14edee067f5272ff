/*
 * Drives the editor page with keys, mouse, clipboard and input-method events, then compares the
 * text it stores with expected HTML or Markdown. Many tests walk a table of cases in one page:
 * `setupText` loads the case, `caretAfter` or `select` sets the place, the input follows, and
 * `stored` reads the result. A letter or sign typed at the end, often "!", shows in the result
 * where the caret was left. Calls through `word.call` act as the host would, while `word.sent` and
 * `word.last` read the messages that came back. Cases in a loop share the page, so a case relies
 * on `setupText` to clear the text of the one before.
 */
import type { WordActiveStates } from '@shared/frames/word'
import {
  caretAfter,
  dropHtml,
  expect,
  p,
  paste,
  pasteHtml,
  select,
  stored,
  test,
} from '../frames/wordPage'

// Covers both ways to shape text while writing: Markdown signs that turn into blocks or marks, and
// key chords for marks. The signs are typed key by key because the rules react to typing, which
// loading the same text would not test.
test('typing rules and shortcuts shape the text', async ({ openWord, page }) => {
  const word = await openWord()
  // The left side is what is typed, the right side what is stored. Several cases guard against
  // eager rules: "24. December" stays a sentence, "==plain==" keeps its signs, and a lone "*" or
  // "1." that is followed by Enter instead of a blank stays a plain paragraph. In "1. a", an empty
  // line, "b", "2. c", the second list keeps the typed number as start="2".
  const cases: [typed: string, html: string][] = [
    ['## Title\ntext', `<h2>Title</h2>${p('text')}`],
    ['- \tone\n\t\ttwo', '<ul><li>one<ul><li>two</li></ul></li></ul>'],
    ['1. a\n\nb\n2. c', `<ol><li>a</li></ol>${p('b')}<ol start="2"><li>c</li></ol>`],
    ['[x] done\nnext', '<ul class="task"><li data-checked="true">done</li><li>next</li></ul>'],
    ['a\n----------\nb', `${p('a')}<hr>${p('b')}`],
    ['> said', `<blockquote>${p('said')}</blockquote>`],
    ['**bold** ==plain== a.com ', p('<strong>bold</strong> ==plain== a.com ')],
    ['```js\nlet a', '<pre><code class="language-js">let a</code></pre>'],
    ['```mermaid x', '<pre meta="renderAs=mermaid"><code class="language-mermaid">x</code></pre>'],
    ['``` a\tb', '<pre><code>a    b</code></pre>'],
    ['\ta\tb', p('    a    b')],
    ['# \ta', '<h1>a</h1>'],
    ['24. December', p('24. December')],
    ['*\n-\n1.\n#\n>\n[x]\na', ['*', '-', '1.', '#', '>', '[x]', 'a'].map(p).join('')],
  ]
  // Soft expectations let the remaining cases run after one has failed, so a single run shows all
  // the rules that broke.
  for (const [typed, html] of cases) {
    await word.call('setupText', '', 'html')
    // Playwright takes a newline character as Enter, but it knows the tab key by its name alone,
    // so the tab character has to be translated.
    for (const key of typed) await page.keyboard.press(key === '\t' ? 'Tab' : key)
    expect.soft(await stored(word)).toBe(html)
  }

  // The five chords are pressed in an empty text, so bold and underline apply to the "x" typed
  // next. Save, find and print have no effect on the text and are checked below as messages to the
  // host.
  await word.call('setupText', '', 'html')
  for (const key of 'busfp') await page.keyboard.press(`ControlOrMeta+${key}`)
  await page.keyboard.type('x')
  // With Caps Lock, Shift gives the small letter.
  const command = process.platform === 'darwin' ? 'metaKey' : 'ctrlKey'
  // The small "s" together with shiftKey is what a browser reports for Shift+S under Caps Lock.
  // The chord must be recognised from either letter case, so the event is built by hand instead of
  // pressed.
  const keys = { key: 's', keyCode: 83, shiftKey: true, [command]: true }
  await page.locator('.ProseMirror').dispatchEvent('keydown', keys)
  await page.keyboard.type('y')
  // A redo too many undoes nothing.
  await page.keyboard.press('ControlOrMeta+Shift+z')
  // "x" has bold and underline, "y" has strikethrough as well, which shows that the hand-made
  // chord took effect between the two letters. The surplus redo left all of it in place.
  expect(await stored(word)).toBe(p('<u><strong>x<s>y</s></strong></u>'))
  // The host hears of "s", "f" and "p" in the order pressed. Bold and underline are handled in the
  // editor and send nothing, and Shift with "s" must not arrive as a second "mod-s".
  expect(await word.sent('key')).toEqual([{ val: 'mod-s' }, { val: 'mod-f' }, { val: 'mod-p' }])
})

// Typing "[ ] " at the start of an existing bullet makes a task of that item alone. Its neighbours
// stay bullets, so the list is parted around it: with "b" ticked among a, b and d, the stored
// Markdown has three lists, and the nested "c" stays below "b". A numbered item does not convert,
// and its bracket is stored escaped as plain text.
test('a task is typed as Markdown writes it', async ({ openWord, page }) => {
  const word = await openWord('', 'md')
  const cases: [text: string, item: string, typed: string, then: string][] = [
    ['* a', 'a', '[ ] ', '- [ ] a'],
    ['* a\n* b\n    * c\n* d', 'b', '[x] ', '* a\n\n- [x] b\n    * c\n\n* d'],
    ['* a\n    * b', 'b', '[ ] ', '* a\n    - [ ] b'],
    ['1. a', 'a', '[ ] ', '1. \\[ ] a'],
  ]
  for (const [text, item, typed, then] of cases) {
    await word.call('setupText', text, 'md')
    await select(word, item)
    // With the item's text selected, ArrowLeft collapses the selection to its start, which is
    // where the sign has to be typed.
    await page.keyboard.press('ArrowLeft')
    await page.keyboard.type(`${typed}!`)
    // The extra "!" is typed right after the rule has run, so it must stand directly before the
    // item's text. For "a", the expected "- [ ] a" becomes "- [ ] !a". This works because
    // `replace` changes the first match and the item's letter occurs once in the expected text.
    expect.soft(await stored(word, 'md')).toBe(then.replace(item, `!${item}`))
  }
})

// Block rules must not fire where the resulting block cannot stand. A rule that did would split
// the table or the footnote, or put a divider into it.
test('no typing rule tears a table or a footnote', async ({ openWord, page }) => {
  const word = await openWord('', 'md')
  const rules = ['--- ', '—- ', '*** ', '___ ', '# ', '- ', '1. ', '> ', '[ ] ', '``` ']
  for (const rule of rules) {
    await word.call('setupText', '|a|b|\n|-|-|\n|c|d|\n\n[^1]: e', 'md')
    for (const text of ['d', 'e']) {
      await select(word, text)
      // Deleting the one letter leaves an empty line, so the sign is typed at the start of a line,
      // where such rules normally apply.
      await page.keyboard.press('Delete')
      await page.keyboard.type(rule)
    }
    // The count is one table, two rows, two header cells, two body cells and one footnote, which
    // makes eight, with no divider. A lost cell lowers the number and an inserted divider raises
    // it.
    await expect.soft(page.locator('table, tr, th, td, [data-type="footnote"], hr')).toHaveCount(8)
  }
})

// Replacing all items must keep the list itself with its kind, whether the new content is typed
// after a deletion, pasted, or composed by an input method. The quotation behind the list shows
// that nothing beyond it is drawn in.
test('what is pasted over a whole list or written after it was deleted takes its place', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const next = '<blockquote><p dir="auto">next</p></blockquote>'
  // `start` and `end` are the markup around the items that has to survive, and `then` is what
  // stands between them afterwards. In the second case that includes the outer item "over", whose
  // nested list is the one emptied. No keys means that the text comes from an input method.
  const cases: [start: string, end: string, then: string, keys: string[]][] = [
    ['<ul>', '</ul>', '<li>c</li>', ['Delete', 'c']],
    ['<ul><li>over<ol>', '</ol></li></ul>', '<li>c</li>', ['Backspace', 'c']],
    ['<ul class="task">', '</ul>', '<li>c</li>', ['ControlOrMeta+x', 'c']],
    ['<ol>', '</ol>', '<li>a</li><li>b</li>', ['ControlOrMeta+x', 'ControlOrMeta+v']],
    ['<ul>', '</ul>', '<li>a</li><li>b</li>', ['ControlOrMeta+c', 'ControlOrMeta+v']],
    ['<ol>', '</ol>', '<li>é</li>', []],
  ]
  for (const [start, end, then, keys] of cases) {
    await word.call('setupText', `${start}<li>a</li><li>b</li>${end}${next}`, 'html')
    await caretAfter(word, 'b')
    // Three steps back from behind "b" take "b", the border between the two items, and "a", so the
    // selection covers the content of the whole list.
    for (let step = 0; step < 3; step++) await page.keyboard.press('Shift+ArrowLeft')
    for (const key of keys) await page.keyboard.press(key)
    if (keys.length === 0) {
      const accent = { text: '´', selectionStart: 1, selectionEnd: 1 }
      // A DevTools session is the way to start a real composition, and it exists in Chromium
      // browsers only. The accent is composed first and "é" then replaces it, as with a dead key.
      const inputMethod = await page.context().newCDPSession(page)
      await inputMethod.send('Input.imeSetComposition', accent)
      await page.keyboard.insertText('é')
    }
    expect.soft(await stored(word)).toBe(start + then + end + next)
  }
})

// A selection that reaches the very start of the heading includes none of its words, so the
// heading must not merge with the pasted lines or turn into a paragraph.
test('a line up to which others were selected keeps its kind under what replaces them', async ({
  openWord,
  page,
}) => {
  const word = await openWord(p('a') + '<h2>end</h2>')
  await caretAfter(word, 'a')
  for (const key of ['ArrowLeft', 'Shift+ArrowDown']) await page.keyboard.press(key)
  // The final newline of the pasted text corresponds to the line end in the selection. It must
  // neither add an empty line nor pull "end" up behind "c".
  await paste(word, { 'text/plain': 'b\nc\n' })
  expect(await stored(word)).toBe(p('b') + p('c') + '<h2>end</h2>')
})

// Ordinary typing replaces a selected block, which is not wanted when the selection came from a
// button or from Backspace and not from the writer. The words have to go into a line of text while
// table and code stay.
test('what is typed replaces no block that a button or Backspace has selected', async ({
  openWord,
  page,
}) => {
  const table = '<table><tbody><tr><td><p>a</p></td><td><p>b</p></td></tr></tbody></table>'
  const word = await openWord(`<pre>code</pre>${table}<p>end</p>`)
  await page.keyboard.press('Home')
  // At the start of "end" the block before the caret is the table. The words typed next must land
  // in the paragraph, giving "The end", with the table still there.
  await page.keyboard.press('Backspace')
  await page.keyboard.type('The ')
  await page.getByRole('button', { name: 'pre' }).click()
  // The click moved the focus to the button, so the text needs it back before keys reach it.
  await word.call('requestFocus')
  await page.keyboard.type('!')
  // Stored cells carry colspan="1" and rowspan="1", which the short table above omits. The pattern
  // removes both attributes before the comparison, and other tests with tables do the same.
  expect((await stored(word)).replace(/ \w+span="1"/g, '')).toBe(
    `<pre><code>code!</code></pre>${table}${p('The end')}`,
  )
})

// The picture itself is selected by the click, so Enter could replace it. Instead the paragraph
// with the picture stays complete and "b" starts a new one.
test('Enter on a selected picture begins a line below it', async ({ openWord, page }) => {
  const picture = '<img src="data:image/gif;base64,R0lGODlhAQABAAAAACw=" style="width: 40px">'
  const word = await openWord(p(`a${picture}`))
  await page.locator('.text2 img').first().click()
  await page.keyboard.press('Enter')
  await page.keyboard.type('b')
  // The attributes of the stored picture are left open by the pattern, since the test is about the
  // lines around it.
  expect(await stored(word)).toMatch(/^<p dir="auto">a<img [^>]*><\/p><p dir="auto">b<\/p>$/)
})

// The selection runs from the start of a line to the start of a later one. Enter replaces the
// selected lines by one empty line of the same kind and puts the caret at the start of the later
// line, which keeps its own kind. A divider or table inside the selection goes with it.
test('Enter over lines that are selected up to the next one leaves an empty line there', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const table = '<table><tbody><tr><td><p>t</p></td></tr></tbody></table>'
  // The texts are written in the form in which they are stored, so the same string serves as input
  // and as the expected result after undo. `lines` is how many steps down the selection takes:
  // with 2, it passes item "a" and ends before "b", so "a" disappears and "!b" is left in the
  // list.
  const cases: [text: string, then: string, lines?: number][] = [
    [p('two') + p('end'), p('') + p('!end')],
    [p('two') + '<h2>end</h2>', p('') + '<h2>!end</h2>'],
    [p('two') + p('') + p('end'), p('') + p('!') + p('end')],
    [`${p('two')}<hr>${p('end')}`, p('') + p('!end')],
    [p('two') + table + p('end'), p('') + p('!end')],
    [p('two') + '<ol><li>a</li><li>b</li></ol>', p('') + '<ol><li>!b</li></ol>', 2],
    ['<ol><li>a</li><li>two</li><li>b</li></ol>', '<ol><li>a</li><li></li><li>!b</li></ol>'],
    [
      '<ul><li>a<ul><li>two</li></ul></li><li>b</li></ul>',
      '<ul><li>a<ul><li></li></ul></li><li>!b</li></ul>',
    ],
    ['<ul><li>two</li></ul>' + p('end'), '<ul><li></li></ul>' + p('!end')],
    [
      `<blockquote>${p('two')}${p('b')}</blockquote>`,
      `<blockquote>${p('')}${p('!b')}</blockquote>`,
    ],
    ['<pre><code>two</code></pre>' + p('end'), '<pre><code></code></pre>' + p('!end')],
  ]
  for (const [text, then, lines = 1] of cases) {
    await word.call('setupText', text, 'html')
    await caretAfter(word, 'two')
    await page.keyboard.press('Home')
    for (let line = 0; line < lines; line++) await page.keyboard.press('Shift+ArrowDown')
    // A step down keeps the horizontal position only roughly, and list items are indented.
    // Shift+Home makes sure that the selection ends exactly before the first letter of the line.
    await page.keyboard.press('Shift+Home')
    await page.keyboard.press('Enter')
    await page.keyboard.type('!')
    expect.soft(await stored(word), text).toBe(then)
    // One undo is for the typed "!" and one for Enter. Two presses must bring back the full text,
    // so the removal and the new line have to be a single step in the history.
    for (let step = 0; step < 2; step++) await page.keyboard.press('ControlOrMeta+z')
    expect.soft((await stored(word)).replace(/ \w+span="1"/g, '')).toBe(text)
  }
})

// Here the selection ends inside the second block, so the rest of that line has to survive as a
// line of its own. What is left takes the form of the block in which the selection ends: a heading
// selected into a list becomes an empty item, and one selected into a quotation becomes an empty
// quoted line.
test('Enter over a selection from one item or title into another block leaves items', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const nested = '<ol><li>one<ul><li>two</li></ul></li></ol>'
  // Without keys of its own, a case selects from the end of "one" to behind the "t" of "two",
  // which leaves "!wo". In the nested case the remainder ends up as an item beside "one" instead
  // of below it.
  const cases: [text: string, keys: string[], then: string][] = [
    ['<ul><li>one</li><li>two</li></ul>', [], '<ul><li>one</li><li>!wo</li></ul>'],
    [nested, [], '<ol><li>one</li><li>!wo</li></ol>'],
    [
      '<ul><li>one</li><li>two</li><li>three</li></ul>',
      ['Home', 'Shift+ArrowDown', 'Shift+End'],
      '<ul><li>!</li><li>three</li></ul>',
    ],
    [
      '<h1>one</h1><ul><li>two</li></ul>',
      ['Home', 'Shift+ArrowDown', 'Shift+ArrowRight'],
      '<ul><li></li><li>!wo</li></ul>',
    ],
    [
      `<h1>one</h1><blockquote>${p('two')}</blockquote>`,
      ['Home', 'Shift+ArrowDown', 'Shift+ArrowRight'],
      `<blockquote>${p('')}${p('!wo')}</blockquote>`,
    ],
  ]
  for (const [text, keys, then] of cases) {
    await word.call('setupText', text, 'html')
    await caretAfter(word, 'one')
    // The first step to the right crosses from one block into the next and the second takes the
    // letter "t".
    for (const key of keys.length > 0 ? keys : ['Shift+ArrowRight', 'Shift+ArrowRight'])
      await page.keyboard.press(key)
    await page.keyboard.press('Enter')
    await page.keyboard.type('!')
    expect.soft(await stored(word), text).toBe(then)
  }
})

// When nothing of the selected blocks is left over, one empty line remains. Selecting the whole
// text leaves a plain paragraph even if it was a list, while a list between other paragraphs keeps
// one empty item.
test('Enter over a whole list or the whole text leaves an empty line', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const list = '<ul><li>one</li><li>two<ul><li>three</li></ul></li></ul>'
  const cases: [text: string, keys: string[], then: string][] = [
    [p('one') + p('two'), ['ControlOrMeta+a'], p('!')],
    [list, ['ControlOrMeta+a'], p('!')],
    [
      p('a') + list + p('end'),
      ['Home', 'Shift+ArrowDown', 'Shift+ArrowDown', 'Shift+End'],
      p('a') + '<ul><li>!</li></ul>' + p('end'),
    ],
  ]
  for (const [text, keys, then] of cases) {
    await word.call('setupText', text, 'html')
    await caretAfter(word, 'one')
    for (const key of [...keys, 'Enter']) await page.keyboard.press(key)
    // Looking at the text before "!" is typed shows that Enter itself removes the selection, not
    // the letter that follows.
    expect.soft(await stored(word), text).not.toContain('two')
    await page.keyboard.press('!')
    expect.soft(await stored(word), text).toBe(then)
    for (let step = 0; step < 2; step++) await page.keyboard.press('ControlOrMeta+z')
    expect.soft(await stored(word)).toBe(text)
  }
})

// Both Enter and Shift+Enter have to add a newline inside the block of code, also when they
// replace a selection that reaches into the paragraph below.
test('a new line of code stays in the code', async ({ openWord, page }) => {
  const word = await openWord()
  // The number gives direction and length of the selection from behind "let a": 1 takes the "a" on
  // the left, and -2 takes the border to the next paragraph and the "e" of "end" on the right. In
  // that last case the remaining "nd" becomes part of the code.
  const cases: [selected: number, key: string, html: string][] = [
    [0, 'Shift+Enter', `<pre><code>let a\n!</code></pre>${p('end')}`],
    [1, 'Shift+Enter', `<pre><code>let \n!</code></pre>${p('end')}`],
    [-2, 'Enter', '<pre><code>let a\n!nd</code></pre>'],
  ]
  for (const [selected, key, html] of cases) {
    await word.call('setupText', `<pre>let a</pre>${p('end')}`, 'html')
    await caretAfter(word, 'let a')
    const way = selected < 0 ? 'Shift+ArrowRight' : 'Shift+ArrowLeft'
    for (let step = 0; step < Math.abs(selected); step++) await page.keyboard.press(way)
    await page.keyboard.press(key)
    await page.keyboard.type('!')
    expect.soft(await stored(word)).toBe(html)
  }
})

// Backspace before the first letter of code could merge it into the block above or turn it into
// plain text. Neither may happen, whatever kind of block stands above, and the same holds for the
// chord that deletes a word or line.
test('Backspace at the start of code leaves it below a list or quotation', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  for (const above of ['<ul><li>a</li></ul>', `<blockquote>${p('a')}</blockquote>`, p('a')]) {
    const text = `${above}<pre><code>let b\n  c</code></pre>${p('end')}`
    await word.call('setupText', text, 'html')
    await select(word, 'let b')
    // ArrowLeft collapses the selection to the start of the code. The two deletions that follow
    // must both leave the text as it was.
    for (const key of ['ArrowLeft', 'Backspace', 'ControlOrMeta+Backspace'])
      await page.keyboard.press(key)
    expect.soft(await stored(word)).toBe(text)
  }
  // The exception is code that has only just come from typing the fence. Backspace then takes back
  // the rule and leaves the typed signs, so "b" becomes a paragraph that reads "``` b".
  await word.call('setupText', p('a') + p('b'), 'html')
  await select(word, 'b')
  await page.keyboard.press('ArrowLeft')
  await page.keyboard.type('``` ')
  await page.keyboard.press('Backspace')
  expect(await stored(word)).toBe(p('a') + p('``` b'))
})

// The selection starts at "a" and ends before the first letter of "c". Because nothing of "c" is
// selected, its indentation must not change, in code as well as in paragraphs.
test('Tab and Shift+Tab move the selected lines, not the next one', async ({ openWord, page }) => {
  const word = await openWord()
  const indented = '        a\n        b\nc'
  for (const [before, after] of [
    ['<pre>a\nb\nc</pre>', `<pre><code>${indented}</code></pre>`],
    [p('a') + p('b') + p('c'), indented.split('\n').map(p).join('')],
  ] as const) {
    await word.call('setupText', before, 'html')
    for (const key of ['ControlOrMeta+Home', 'Shift+ArrowDown', 'Shift+ArrowDown']) {
      await page.keyboard.press(key)
    }
    // One Tab adds four blanks, so two give the eight before "a" and "b". The selection has to
    // survive the first press, or the second would replace the lines or move just one of them.
    for (const key of ['Tab', 'Tab']) await page.keyboard.press(key)
    expect.soft(await stored(word)).toBe(after)
    for (const key of ['Shift+Tab', 'Shift+Tab']) await page.keyboard.press(key)
    // Plain pre blocks are stored with a code element inside, so the expected text gets one here.
    // The s flag lets the dot match the line breaks in the code. For the paragraphs the pattern
    // finds nothing and the text stays unchanged.
    expect.soft(await stored(word)).toBe(before.replace(/<pre>(.*)</s, '<pre><code>$1</code><'))
  }
})

// A picture or formula at the start of a line is a single unit to the editor, much like a
// character. Removing indentation must count blanks only and stop before such a unit.
test('Shift+Tab takes the blanks before a picture or formula, and not these', async ({
  openWord,
  page,
}) => {
  const word = await openWord('', 'md')
  for (const line of ['![cat](a.png) sleeps', '$ a $ is the height']) {
    await word.call('setupText', line, 'md')
    await word.call('requestFocusAt', 'end')
    // The first Shift+Tab takes back what Tab added. The second finds no blanks any more and must
    // not delete the picture or formula instead.
    for (const key of ['Home', 'Tab', 'Shift+Tab', 'Shift+Tab']) await page.keyboard.press(key)
    expect.soft(await stored(word, 'md')).toBe(line)
  }
})

// Each of the three keys has to add a line within the formula, where Enter in a paragraph would
// split the block.
test('a displayed formula takes further lines', async ({ openWord, page }) => {
  const word = await openWord()
  // The source of a formula is stored twice, as an attribute and as the content, and both must
  // show the new line.
  const formula = (tex: string) => `<div data-type="block-tex" tex="${tex}">${tex}</div>`
  for (const key of ['Enter', 'Shift+Enter', 'ControlOrMeta+Enter']) {
    await word.call('setupText', formula('ad') + p('end'), 'html')
    await caretAfter(word, 'a')
    await page.keyboard.type('b')
    await page.keyboard.press(key)
    await page.keyboard.type('c')
    expect.soft(await stored(word)).toBe(formula('ab\ncd') + p('end'))
  }
  // This goes on with the text and caret that the last round of the loop left. After the move to
  // the end, Enter must open a paragraph between the formula and "end", so that a formula can also
  // be left with the keyboard.
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('End')
  await page.keyboard.press('Enter')
  await page.keyboard.type('next')
  expect(await stored(word)).toBe(formula('ab\ncd') + p('next') + p('end'))
})

// A clicked divider is selected, so typed or pasted text would normally replace it. Here both
// dividers have to remain, with the new words in a paragraph below the first one.
test('what is written on a divider takes no other one away', async ({ openWord, page }) => {
  const word = await openWord()
  // The functions are the two ways to write, by keys and by paste. Both run on a freshly loaded
  // text and must give the same result.
  for (const write of [
    () => page.keyboard.type('new'),
    () => paste(word, { 'text/plain': 'new' }),
  ]) {
    await word.call('setupText', `${p('a')}<hr><hr>${p('b')}`, 'html')
    await page.locator('hr').first().click()
    await write()
    expect.soft(await stored(word)).toBe(`${p('a')}<hr>${p('new')}<hr>${p('b')}`)
  }
})

// Key repeat can go on after the words of a line are gone. A block next to the line must survive
// that, and may be removed only by a fresh press of Backspace.
test('a key that is held a moment too long removes no block beside its line', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const cell = (text: string) => `<td colspan="1" rowspan="1"><p>${text}</p></td>`
  for (const block of [
    '<pre><code>code</code></pre>',
    `<table><tbody><tr>${cell('a')}${cell('b')}</tr></tbody></table>`,
  ]) {
    const text = p('one') + block + p('two')
    await word.call('setupText', text, 'html')
    // Each way leads to the side of a line that touches the block: the start of "two" for
    // Backspace, the end of "one" for Delete. A fresh Backspace there removes the block, whereas a
    // fresh Delete changes nothing. The second round relies on the undo of the first to have the
    // block back.
    for (const [key, way, then] of [
      ['Backspace', 'ControlOrMeta+End Home', p('one') + p('two')],
      ['Delete', 'ControlOrMeta+Home End', text],
    ] as const) {
      for (const step of way.split(' ')) await page.keyboard.press(step)
      // Playwright marks a repeated `down` without an `up` between as auto-repeat, so this is one
      // press followed by four repeats.
      for (let repeat = 0; repeat < 5; repeat++) await page.keyboard.down(key)
      await page.keyboard.up(key)
      expect.soft(await stored(word)).toBe(text)
      // After the key was released, the same key counts as a deliberate press, and this is the
      // point at which Backspace may take the block.
      await page.keyboard.press(key)
      expect.soft(await stored(word)).toBe(then)
      await word.call('history', 'undo')
      expect.soft(await stored(word)).toBe(text)
    }
  }
})

// Joining an empty item with the next one could keep the state of the empty one. The item that
// remains has to be "b" with its tick.
test('Delete in an empty task leaves the next one done', async ({ openWord, page }) => {
  const done = '<li data-checked="true">b</li>'
  const word = await openWord(`<ul class="task"><li>a</li><li></li>${done}</ul>`)
  await caretAfter(word, 'a')
  for (const key of ['ArrowDown', 'Delete']) await page.keyboard.press(key)
  expect(await stored(word)).toBe(`<ul class="task"><li>a</li>${done}</ul>`)
})

// Backspace first empties the line with "a" and Delete follows in the empty line. In a cell the
// caret must stay there, and an empty item or quotation above a paragraph goes away, which leaves
// "!b". In the last line nothing follows, so the line stays.
test('Delete in an empty cell, item or last line does not go on in another line', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const cells = (...texts: string[]) =>
    `<table><tbody><tr>${texts.map((text) => `<td><p>${text}</p></td>`).join('')}</tr></tbody></table>`
  const cases: [html: string, then: string][] = [
    [cells('a', 'b'), cells('!', 'b')],
    [`<ul><li>a</li></ul>${p('b')}`, p('!b')],
    [`<blockquote>${p('a')}</blockquote>${p('b')}`, p('!b')],
    [p('b') + p('a'), p('b') + p('!')],
  ]
  for (const [html, then] of cases) {
    await word.call('setupText', html, 'html')
    await caretAfter(word, 'a')
    // The "!" proves where the caret ended: a Delete that moved on to a neighbouring cell would
    // put it beside "b".
    for (const key of ['Backspace', 'Delete', '!']) await page.keyboard.press(key)
    expect.soft((await stored(word)).replace(/ \w+span="1"/g, '')).toBe(then)
  }
})

// Delete joins exactly one line to the current one. Items nested under the joined line must not
// vanish with it, and a divider or code beside the line is a border: Delete removes the divider
// but leaves "b" apart, and it leaves a list below code as it is.
test('Delete at the end of a line joins the next one to it, and takes no other away', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const quote = (...lines: string[]) => `<blockquote>${lines.map(p).join('')}</blockquote>`
  const below = '<ul><li>c</li><li>d</li></ul>'
  // In the first case "b" joins "a", and its nested items "c" and "d" move up one level beside
  // "e". Cutting the last five characters of `below` drops its closing tag, so that "e" can follow
  // in the same list.
  const cases: [html: string, then: string][] = [
    [
      `${p('a')}<ul><li>b${below}</li><li>e</li></ul>`,
      `${p('a!b')}${below.slice(0, -5)}<li>e</li></ul>`,
    ],
    [`${p('a')}<ol><li>b${below}</li></ol>`, p('a!b') + below],
    [`${p('a')}<ul class="task"><li>b${below}</li></ul>`, p('a!b') + below],
    [`<ol><li>a${below}</li></ol>`, '<ol><li>a!c<ul><li>d</li></ul></li></ol>'],
    [`<ul><li>a</li></ul>${p('b')}`, '<ul><li>a!b</li></ul>'],
    [`${quote('a')}<ul><li>b</li></ul>`, quote('a!b')],
    [p('a') + quote('b', 'c'), p('a!b') + quote('c')],
    [`${quote('a')}<hr>${p('b')}`, quote('a!') + p('b')],
    [`<pre>a</pre><ul><li>b</li></ul>`, '<pre><code>a!</code></pre><ul><li>b</li></ul>'],
  ]
  for (const [html, then] of cases) {
    await word.call('setupText', html, 'html')
    await caretAfter(word, 'a')
    for (const key of ['Delete', '!']) await page.keyboard.press(key)
    expect.soft(await stored(word)).toBe(then)
  }
})

// Removing the line between two halves must give one list again, not two that merely touch and, if
// numbered, would start anew. Two lists that were separate from the beginning stay so when just a
// letter is deleted, as the case with "xb" shows.
test('a list is one again once the line that parts it is deleted', async ({ openWord, page }) => {
  const word = await openWord()
  const list = (tag: string, ...items: string[]) =>
    `<${tag}>${items.map((item) => `<li>${item}</li>`).join('')}</${tag}>`
  // In the case of "a", "xb" with nested "c", and "d", the first Backspace deletes "x" and the
  // second takes the item out of the list. "b" is then a paragraph, and "c", which lost its
  // parent, forms one list with "d".
  const cases: [html: string, place: string, keys: string, then: string][] = [
    [list('ol', 'a', 'b', 'c'), 'b', 'Backspace Backspace Backspace', list('ol', 'a!', 'c')],
    [list('ul', 'a', 'b', 'c'), 'a', 'ArrowRight Backspace Backspace', list('ul', 'a!b', 'c')],
    [list('ul', 'a') + p('') + list('ul', 'b'), 'a', 'Delete', list('ul', 'a!', 'b')],
    [list('ul', 'a') + list('ul', 'xb'), 'x', 'Backspace', list('ul', 'a') + list('ul', '!b')],
    [
      list('ol', 'a', `xb${list('ol', 'c')}`, 'd'),
      'x',
      'Backspace Backspace',
      list('ol', 'a') + p('!b') + list('ol', 'c', 'd'),
    ],
    [
      list('ol', 'a', 'xb', `yc${list('ol', 'd')}`, 'e'),
      'x',
      'Shift+ArrowDown Shift+Tab ArrowRight',
      list('ol', 'a') + p('xb') + p('y!c') + list('ol', 'd', 'e'),
    ],
  ]
  for (const [html, place, keys, then] of cases) {
    await word.call('setupText', html, 'html')
    await caretAfter(word, place)
    // The "!" is added to the keys of each case and marks the caret at the seam.
    for (const key of [...keys.split(' '), '!']) await page.keyboard.press(key)
    expect.soft(await stored(word)).toBe(then)
  }
})

// Pasted lines adopt the kind of the list that receives them. The first line continues the item at
// the caret, and the others become items of their own before those that follow.
test('lines and items that are pasted into a list are its next items', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  // The opening tag may carry a class, so the closing tag is cut to its first two letters: "ul
  // class="task"" closes as "ul".
  const listOf = (list: string, items: string[]) =>
    `<${list}>${items.map((item) => `<li>${item}</li>`).join('')}</${list.slice(0, 2)}>`
  const lists = ['ul', 'ol', 'ul class="task"']
  for (const list of lists) {
    const of = (...items: string[]) => listOf(list, items)
    await word.call('setupText', of('a', 'end'), 'html')
    await caretAfter(word, 'a')
    // With the caret behind "a", the piece " b" completes it to "a b". "c" and "d" become items,
    // and "!" shows that the caret stands behind the last one.
    await paste(word, { 'text/plain': ' b\nc\nd' })
    await page.keyboard.type('!')
    expect.soft(await stored(word)).toBe(of('a b', 'c', 'd!', 'end'))

    // Each of the three kinds is pasted into each of the three, into a filled and into an empty
    // item, which makes 18 pastes. The result has the kind of the receiving list throughout.
    for (const other of lists) {
      for (const line of ['a', '']) {
        await word.call('setupText', of(line), 'html')
        // An empty item has no text for `caretAfter` to look for, so it is reached by a click and
        // End.
        await page.locator('li p').click()
        await page.keyboard.press('End')
        await pasteHtml(word, listOf(other, ['b', 'c']))
        await page.keyboard.type('!')
        expect.soft(await stored(word), `${other} in ${list}`).toBe(of(`${line}b`, 'c!'))
      }
      const heading = '<h2>c</h2>'
      await word.call('setupText', of('a', 'end'), 'html')
      await caretAfter(word, 'a')
      // A heading between the pasted lists cannot be an item, so it parts the receiving list. "b"
      // joins the item above, and "d" leads the rest of the list with "end".
      await pasteHtml(word, listOf(other, ['b']) + heading + listOf(other, ['d']))
      expect.soft(await stored(word)).toBe(of('ab') + heading + of('d', 'end'))
    }
  }
})

// Adapting pasted lines to a bullet list could drop what bullets do not have, namely the tick. The
// paragraph before the tasks matters here, because the copied content then does not begin with a
// task list.
test('tasks stay done when they are pasted into a list with the line above them', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const task = '<li data-type="taskItem" data-checked="true"><p>d</p></li>'
  for (const above of [p('c'), `<ul><li>b</li></ul>${p('c')}`]) {
    await word.call('setupText', '<ul><li>a</li></ul>', 'html')
    await caretAfter(word, 'a')
    await pasteHtml(word, `${above}<ul data-type="taskList">${task}</ul>`)
    // The page is checked instead of the stored text. The expectation also fails if the tick is
    // missing or if more than one ticked item is found.
    await expect.soft(page.locator('[data-checked=true] p')).toHaveText('d')
  }
})

// The letters before and after a paste must not share its step in the history, although they
// follow each other at once.
test('a paste is undone without the words typed around it', async ({ openWord, page }) => {
  const word = await openWord()
  // Code copied from an editor of this kind carries a second entry that names the language. It is
  // what turns the two pasted lines into a block with the class language-python.
  const codeEditor = { 'vscode-editor-data': JSON.stringify({ mode: 'python' }) }
  const pastes: [copied: Record<string, string>, html: string][] = [
    [{ 'text/plain': 'b' }, p('ab')],
    [
      { 'text/plain': 'b\nb', ...codeEditor },
      `${p('a')}<pre><code class="language-python">b\nb</code></pre>`,
    ],
  ]
  for (const [copied, html] of pastes) {
    await word.call('setupText', '', 'html')
    await page.keyboard.type('a')
    await paste(word, copied)
    await page.keyboard.type('c')
    // The first undo removes just the "c", so the paste is still there. The second removes the
    // paste and leaves the "a" that was typed before it.
    await word.call('history', 'undo')
    expect.soft(await stored(word)).toBe(html)
    await word.call('history', 'undo')
    expect.soft(await stored(word)).toBe(p('a'))
  }
})

// The drop lands between the paragraph and the list while the caret is at the end of that list.
// The two dropped items must come as a list of their own, neither merged with the one below nor
// reduced to text.
test('a list that is dropped far from the caret stays whole, and is undone alone', async ({
  openWord,
  page,
}) => {
  const list = (...items: string[]) => `<ul><li>${items.join('</li><li>')}</li></ul>`
  const word = await openWord(p('a') + list('b'))
  await caretAfter(word, 'b')
  await page.keyboard.type('c')
  const { x, y, height } = (await page.getByText('a', { exact: true }).boundingBox())!
  // The point is four pixels under the line "a" and to the right of the letter, which is between
  // the blocks and not in a word.
  await dropHtml(word, list('one', 'two'), x + 100, y + height + 4)
  expect(await stored(word)).toBe(p('a') + list('one', 'two') + list('bc'))
  // Undo goes back in order. First the dropped list disappears and "bc" remains, then the typed
  // "c" goes as well. If typing and drop were one step, "bc" would be skipped.
  for (const text of ['bc', 'b']) {
    await word.call('history', 'undo')
    expect(await stored(word)).toBe(p('a') + list(text))
  }
})

// Undo must stop between the typing and the loss, though both happen within moments. Otherwise
// "Dear" would vanish together with what replaced it and could not be recovered.
test('what was typed right before it was deleted or replaced comes back', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  // The ways to lose the word are replacing it by a letter, deleting it as a whole, and deleting
  // its four letters one by one. The "y" that follows belongs to the same step, so a single undo
  // has to bring back "Dear".
  const losses = [
    ['ControlOrMeta+a', 'x'],
    ['ControlOrMeta+a', 'Delete'],
    Array(4).fill('Backspace'),
  ]
  for (const keys of losses) {
    await word.call('setupText', '', 'html')
    await page.keyboard.type('Dear')
    for (const key of keys) await page.keyboard.press(key)
    await page.keyboard.type('y')
    await word.call('history', 'undo')
    expect.soft(await stored(word), keys.join()).toBe(p('Dear'))
  }
})

// When an undo empties the selected text, the selection has nothing left to hold on to. That must
// not stop the undos that follow, nor the redos back to the same draft.
test('an undo that empties all that is selected leaves the earlier ones in reach', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  for (const style of ['ul', 'task']) {
    await word.call('setupText', p('Dear'), 'html')
    for (const key of ['ControlOrMeta+a', 'Delete']) await page.keyboard.press(key)
    await word.call('toggle', style)
    await page.keyboard.type('milk')
    // Everything that was written is selected before the undos begin, which is the state this test
    // is about.
    for (const key of ['Home', 'Shift+ArrowDown']) await page.keyboard.press(key)
    const written = await word.call('draft')
    // Three presses cover the typing, the style and the deletion. The same number of redos has to
    // lead back to the draft that was read before.
    for (let press = 0; press < 3; press++) await word.call('history', 'undo')
    expect.soft(await stored(word), style).toBe(p('Dear'))
    for (let press = 0; press < 3; press++) await word.call('history', 'redo')
    expect.soft(await word.call('draft')).toBe(written)
  }
})

// Undo and redo of a style replace the block around the caret. After any number of them the "!"
// must still land behind "two", not in a neighbouring line.
test('the caret stays in a line whose style is undone and redone again and again', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const styles: [name: string, html: string][] = [
    ['h2', '<h2>two!</h2>'],
    ['ul', '<ul><li>two!</li></ul>'],
    ['blockquote', `<blockquote>${p('two!')}</blockquote>`],
  ]
  for (const [style, styled] of styles) {
    for (const presses of [3, 4]) {
      await word.call('setupText', p('one') + p('two') + p('three'), 'html')
      await caretAfter(word, 'two')
      await word.call('toggle', style)
      for (let press = 0; press < presses; press++) {
        // Even presses undo and odd ones redo, counted from zero. Three presses end with an undo
        // and a plain line, four end with a redo and the styled line.
        await word.call('history', press % 2 ? 'redo' : 'undo')
      }
      await page.keyboard.type('!')
      const line = presses % 2 ? p('two!') : styled
      const then = p('one') + line + p('three')
      expect.soft(await stored(word), `${style}, ${presses} presses`).toBe(then)
    }
  }
})

// The lines here are parts of one paragraph, parted by breaks. The break is cut together with
// "one", so pasting before "three" must neither glue the words together nor split the paragraph.
test('a line is moved with its break', async ({ openWord, page }) => {
  const word = await openWord('<p>one<br>two<br>three</p>')
  await caretAfter(word, 'one')
  const keys = 'Home Shift+ArrowDown ControlOrMeta+x ArrowDown ControlOrMeta+v'
  for (const key of keys.split(' ')) await page.keyboard.press(key)
  expect(await stored(word)).toBe(p('two<br>one<br>three'))
})

// Cutting from the start of a line to the start of the next takes the line and its end. Pasted at
// the start of another line it must stand above it as a line, with both neighbours keeping their
// kind and, for tasks, their tick.
test('a line that is moved with its end leaves every other line as it is', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const list = (...items: string[]) =>
    `<ul>${items.map((item) => `<li>${item}</li>`).join('')}</ul>`
  const [heading, code] = ['<h2>head</h2>', '<pre><code>code</code></pre>']
  // Items whose names begin with x or y are done. The lookahead checks that letter without
  // consuming it, so it stays in the text. In the last case the open "c" moves between the two
  // done tasks, and none of the ticks may change.
  const tasks = (...names: string[]) =>
    list(...names)
      .replace('<ul>', '<ul class="task">')
      .replaceAll(/<li>(?=[xy])/g, '<li data-checked="true">')
  // Taking "a" out from between two lists makes them one. Pasted before "d" it becomes an item,
  // hence the single list c, a, d, e. An item that is pasted above a heading, by contrast, brings
  // a list of its own.
  const cases: [html: string, line: string, place: string, then: string][] = [
    [p('a') + p('b') + heading, 'a', 'head', p('b') + p('a') + heading],
    [p('a') + p('b') + list('c', 'd'), 'b', 'a', p('b') + p('a') + list('c', 'd')],
    [p('a') + p('b') + heading, 'b', 'a', p('b') + p('a') + heading],
    [p('a') + p('b') + code, 'b', 'a', p('b') + p('a') + code],
    [heading + list('c', 'd'), 'c', 'head', list('c') + heading + list('d')],
    [list('c', 'd') + p('a') + list('e'), 'a', 'd', list('c', 'a', 'd', 'e')],
    [list('c', 'd', 'e'), 'd', 'c', list('d', 'c', 'e')],
    [tasks('x', 'y', 'c', 'd'), 'c', 'y', tasks('x', 'c', 'y', 'd')],
  ]
  for (const [html, line, place, then] of cases) {
    await word.call('setupText', html, 'html')
    await caretAfter(word, line)
    for (const key of ['Home', 'Shift+ArrowDown', 'ControlOrMeta+x']) await page.keyboard.press(key)
    await caretAfter(word, place)
    for (const key of ['Home', 'ControlOrMeta+v']) await page.keyboard.press(key)
    expect.soft(await stored(word), `${line} above ${place} of ${html}`).toBe(then)
  }
})

// A triple click selects the words of a whole line but no neighbour. Pasted at the start of
// another line, the cut line becomes a line above it, and pasted at the end of one, its words
// continue that line.
test('lines that are selected whole are moved whole', async ({ openWord, page }) => {
  const word = await openWord()
  const list = (...items: string[]) =>
    `<ul>${items.map((item) => `<li>${item}</li>`).join('')}</ul>`
  const quote = (...lines: string[]) => `<blockquote>${lines.map(p).join('')}</blockquote>`
  const [two, end] = [p('two'), p('end')]
  const [items, quoted] = [list('five', 'six'), quote('three', 'four')]
  const html = p('one') + two + quoted + items + end
  // A line takes on the kind of its new surroundings: "three" from the quotation becomes an item
  // before "five". "six" pasted before "end" returns to the list directly above, so the text is
  // the same as at the start.
  const cases: [line: string, place: string, key: string, then: string][] = [
    ['one', 'two', 'Home', html],
    ['one', 'end', 'Home', two + quoted + items + p('one') + end],
    ['one', 'two', 'End', p('twoone') + quoted + items + end],
    ['three', 'five', 'Home', p('one') + two + quote('four') + list('three', 'five', 'six') + end],
    ['six', 'five', 'Home', p('one') + two + quoted + list('six', 'five') + end],
    ['six', 'end', 'Home', html],
    ['one', 'four', 'Home', two + quote('three', 'one', 'four') + items + end],
  ]
  for (const [line, place, key, then] of cases) {
    await word.call('setupText', html, 'html')
    await page.getByText(line, { exact: true }).click({ clickCount: 3 })
    await page.keyboard.press('ControlOrMeta+x')
    await caretAfter(word, place)
    for (const next of [key, 'ControlOrMeta+v']) await page.keyboard.press(next)
    expect.soft(await stored(word), `${line} at the ${key} of ${place}`).toBe(then)
  }

  // An item that has a nested list is cut by its own words. The nested list stays where it was, in
  // an item without words, and "over" comes back as a simple item.
  await word.call('setupText', list(`over${list('sub')}`, 'last'), 'html')
  await page.getByText('over', { exact: true }).click({ clickCount: 3 })
  await page.keyboard.press('ControlOrMeta+x')
  await caretAfter(word, 'last')
  for (const key of ['Home', 'ControlOrMeta+v']) await page.keyboard.press(key)
  expect.soft(await stored(word)).toBe(list(list('sub'), 'over', 'last'))

  // This selection goes to the end of "two" and not to the start of the next line. The cut
  // therefore leaves one empty paragraph, yet the two lines are still pasted as lines above the
  // heading.
  await word.call('setupText', `${p('one')}${two}<h2>head</h2>`, 'html')
  await caretAfter(word, 'one')
  const lines = 'Home Shift+ArrowDown Shift+End ControlOrMeta+x'
  for (const key of lines.split(' ')) await page.keyboard.press(key)
  await caretAfter(word, 'head')
  for (const key of ['Home', 'ControlOrMeta+v']) await page.keyboard.press(key)
  expect.soft(await stored(word)).toBe(`${p('')}${p('one')}${two}<h2>head</h2>`)

  // The same move is made with the mouse. Both places are measured first, since the drag needs
  // coordinates and not elements.
  await word.call('setupText', html, 'html')
  const line = (await page.getByText('one', { exact: true }).boundingBox())!
  const target = (await page.getByText('end', { exact: true }).boundingBox())!
  await page.mouse.click(line.x + 9, line.y + 9, { clickCount: 3 })
  // Pressing the button on the selected words picks them up. The first short move starts the drag,
  // and the second goes far to the right of "end", where the line is dropped as a new last line
  // instead of joining the word.
  await page.mouse.down()
  await page.mouse.move(line.x + 30, line.y + 9, { steps: 5 })
  await page.mouse.move(target.x + 300, target.y + 9, { steps: 5 })
  await page.mouse.up()
  expect(await stored(word)).toBe(two + quoted + items + end + p('one'))
})

// Browsers may mark a copied line end by a closing break element. At the start of a line that
// means a line of its own, but inside or at the end of a sentence the words have to fit in without
// splitting it.
test('a line that is copied from a page with its end is one above another, and words in a sentence', async ({
  openWord,
}) => {
  const word = await openWord()
  const end = '<br class="Apple-interchange-newline"><!--EndFragment-->\n'
  const item = '<ul><li>web</li></ul>'
  // With the marker, "web" before "own" gives two paragraphs, and after "ow" it gives "owwebn".
  // Without it the result at the start is "webown". Pasting into an empty paragraph fills that
  // paragraph and leaves no empty line behind.
  const cases: [copied: string, html: string, after: string, then: string][] = [
    [p('web') + end, p('own'), '', p('web') + p('own')],
    [item + end, '<h2>own</h2>', '', `${item}<h2>own</h2>`],
    [item + end, '<ul><li>own</li></ul>', '', '<ul><li>web</li><li>own</li></ul>'],
    ['<pre>web</pre>' + end, p('own'), '', `<pre><code>web</code></pre>${p('own')}`],
    [`${p('web')}<ul></ul>${end}`, p('own'), 'own', p('ownweb')],
    [p('web') + end, p('own'), 'ow', p('owwebn')],
    [p('web') + end, p(''), '', p('web')],
    ['<span>web</span>', p('own'), '', p('webown')],
  ]
  for (const [copied, html, after, then] of cases) {
    await word.call('setupText', html, 'html')
    // An empty `after` stands for the start of the text, which `caretAfter` cannot find as it
    // needs words to look for.
    await (after ? caretAfter(word, after) : word.call('requestFocusAt', 'start'))
    await pasteHtml(word, copied)
    expect.soft(await stored(word), `${copied} after ${after} in ${html}`).toBe(then)
  }
})

// A code block copied from a page may be no more than a term. One line pasted among words becomes
// part of the sentence, even with a newline at its end. In an empty line, or with several lines,
// it becomes a block of code.
test('a piece of code from a page stays in its sentence, and several lines are code', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const code = (source: string) => `<pre><code>${source}</code></pre>`
  // The block of several lines is set below "own" and above "next", so no paragraph is torn. The
  // "!" shows that writing goes on behind the pasted code in each case.
  const cases: [source: string, html: string, after: string, then: string][] = [
    ['f(x)', p('own'), 'ow', p('owf(x)!n')],
    ['f(x)\n', '<ul><li>own</li></ul>', 'own', '<ul><li>ownf(x)!</li></ul>'],
    ['f(x)', p(''), '', code('f(x)!')],
    ['f(x)\ng(x)', p('own') + p('next'), 'own', p('own') + code('f(x)\ng(x)!') + p('next')],
  ]
  for (const [source, html, after, then] of cases) {
    await word.call('setupText', html, 'html')
    await (after ? caretAfter(word, after) : word.call('requestFocusAt', 'start'))
    await pasteHtml(word, code(source))
    await page.keyboard.type('!')
    expect.soft(await stored(word), `${source} after ${after} in ${html}`).toBe(then)
  }
})

// Code holds nothing but text, so pasted HTML is reduced to its words. The break and the borders
// between paragraph and item become newlines and the bold is dropped, which gives "oneb", "c" and
// "d" on three lines.
test('what is copied as HTML alone stays in the code into which it is pasted', async ({
  openWord,
}) => {
  const code = '<pre><code>one = 1</code></pre>'
  const word = await openWord(code)
  await caretAfter(word, 'one')
  await pasteHtml(word, '<p>b<br><b>c</b></p><ul><li>d</li></ul>')
  expect.soft(await stored(word)).toBe(code.replace('one', 'oneb\nc\nd'))
  // One undo has to restore the code completely, so the paste may not be spread over several
  // steps.
  await word.call('history', 'undo')
  expect(await stored(word)).toBe(code)
})

// A picture cannot stand in code. The block must not be split at the caret to make room, so the
// photo goes into a paragraph below it, and the line it was cut from stays empty.
test('a photo that is pasted into code goes below it', async ({ openWord, page }) => {
  const [photo, code] = [p('<img src="/a.png">'), '<pre><code>one two</code></pre>']
  const word = await openWord(p('a') + photo + code + p('end'))
  await page.locator('img.mediaFail').click()
  await page.keyboard.press('ControlOrMeta+x')
  await caretAfter(word, 'one')
  await page.keyboard.press('ControlOrMeta+v')
  expect(await stored(word)).toBe(p('a') + p('') + code + photo + p('end'))
})

// The form feed and the next-line sign count as line ends like a newline. The pair of carriage
// return and newline counts once, so no empty paragraph appears before "four".
test('pasted words that a form feed or a next-line sign parts stay apart', async ({ openWord }) => {
  const word = await openWord()
  await paste(word, { 'text/plain': 'one\ftwo\x85three\r\nfour' })
  expect(await stored(word)).toBe(p('one') + p('two') + p('three') + p('four'))
})

// The newline at the end says that whole lines were copied. It must not add an empty line to the
// code, and the "a" behind the caret must stay a paragraph and not be drawn into the block.
test('whole lines of code are code, also above another line', async ({ openWord }) => {
  const word = await openWord(p('a'))
  await word.call('requestFocusAt', 'start')
  const language = JSON.stringify({ mode: 'python' })
  await paste(word, { 'text/plain': 'b\nb\n', 'vscode-editor-data': language })
  expect(await stored(word)).toBe(`<pre><code class="language-python">b\nb</code></pre>${p('a')}`)
})

// A copy from inside a heading, item or code can carry the block around it. Since just the letter
// "l" was selected, it must arrive as text in the paragraph, with no new block.
test('a word of another line stays a word among others', async ({ openWord, page }) => {
  const word = await openWord()
  for (const line of ['<h1>old</h1>', '<ul><li>old</li></ul>', '<pre><code>old</code></pre>']) {
    await word.call('setupText', `${line}<p>new</p>`, 'html')
    await caretAfter(word, 'ol')
    // The chord selects and copies "l". The way to the end of the text and then Home leads to the
    // start of "new", where the letter is pasted.
    const keys = 'Shift+ArrowLeft ControlOrMeta+c ControlOrMeta+End Home ControlOrMeta+v'
    for (const key of keys.split(' ')) await page.keyboard.press(key)
    expect.soft(await stored(word)).toBe(line + p('lnew'))
  }
})

// A paste in the middle of a line splits it. The words behind the caret keep the kind they had,
// even when the last pasted line is of another kind, and pasted items merge into the list around
// them.
test('words that follow what is pasted keep their kind, and a list stays one', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const list = (...items: string[]) =>
    `<ol>${items.map((item) => `<li>${item}</li>`).join('')}</ol>`
  const [text, code] = [p('left right'), '<pre><code>two</code></pre>']
  const sub = list('a' + list('one', 'mid'), 'two')
  // "two" from a heading joins " right" as a paragraph, but pasted at the end of the line, where
  // no words follow, it stays a heading. Code cannot take in the words that follow, so they get a
  // paragraph below it, where the caret goes too.
  const cases: [copied: string, html: string, after: string, then: string][] = [
    [p('one') + '<h2>two</h2>', text, 'left', p('leftone') + p('two! right')],
    [p('one') + list('two'), '<h2>left right</h2>', 'left', '<h2>leftone</h2><h2>two! right</h2>'],
    [p('one') + code, text, 'left', p('leftone') + code + p('! right')],
    [p('one') + '<h2>two</h2>', text, 'right', p('left rightone') + '<h2>two!</h2>'],
    [sub, list('left', 'end'), 'left', list('leftone', 'mid', 'two!', 'end')],
    [sub, p(''), '', list('one', 'mid', 'two!')],
    [sub, list('b' + list('left')), 'left', list('b' + list('leftone', 'mid'), 'two!')],
    [list('one') + p('two'), list('left', 'end'), 'left', list('leftone', 'two!', 'end')],
    [list('one') + p('two'), list('left'), 'left', list('leftone') + p('two!')],
  ]
  for (const [copied, html, after, then] of cases) {
    await word.call('setupText', copied, 'html')
    await caretAfter(word, 'two')
    // A border between two lines counts as one step. "two", a border and "one" make 3 + 1 + 3 = 7,
    // and with "mid" and a further border in between it is 11.
    const letters = copied === sub ? 11 : 7
    for (let step = 0; step < letters; step++) await page.keyboard.press('Shift+ArrowLeft')
    await page.keyboard.press('ControlOrMeta+c')
    await word.call('setupText', html, 'html')
    if (after) await caretAfter(word, after)
    await page.keyboard.press('ControlOrMeta+v')
    await page.keyboard.type('!')
    expect.soft(await stored(word), `${copied} after ${after} in ${html}`).toBe(then)
  }
})

/**
 * Browsers report key code 229 while an input method handles a key, so the editor learns that
 * something is being written but not what.
 */
const INPUT_METHOD_KEY = { type: 'rawKeyDown', windowsVirtualKeyCode: 229 } as const

// Emoji pickers, dictation and input methods deliver text without the usual keys, so handling that
// relies on key presses does not run. What is next to the selection, such as a formula, picture,
// mention or footnote sign, must remain intact.
test('what is written without keys over a selection harms nothing beside it', async ({
  openWord,
  page,
}) => {
  const word = await openWord('', 'md')
  // In the first case the border between two lines is selected, so the lines are joined around the
  // sign while formula and picture stay. Where ArrowRight leads onto a picture or footnote sign,
  // the text goes behind it and does not replace it. With the words of a link selected, the link
  // goes with them.
  const cases: [markdown: string, after: string, keys: string[], then: string][] = [
    ['one\ntwo $x$ ![p](a.png)', 'one', ['Shift+ArrowRight'], 'one☺two $ x $ ![p](a.png)'],
    ['one ![p](a.png)', 'one ', ['ArrowRight'], 'one ![p](a.png)☺'],
    ['a [to](http://a.b) c', 'to', ['Shift+ArrowLeft', 'Shift+ArrowLeft'], 'a ☺ c'],
    ['one [^n]', 'one ', ['ArrowRight'], 'one [^n]☺'],
    ['- [ ] one\n- [ ] two\nend', 'two', ['Shift+ArrowUp', 'Shift+Home'], '- [ ] ☺\n\nend'],
    ['one [@a] two', 'one ', ['ArrowRight', 'ArrowRight'], 'one [@a]☺ two'],
  ]
  const inputMethod = await page.context().newCDPSession(page)
  // Waiting for a frame gives the page time to handle one step of the composition before the next
  // arrives.
  const nextFrame = () => page.evaluate(() => new Promise(requestAnimationFrame))
  // The first round inserts the sign at once, as a picker does. The second composes it from ":"
  // and ":)" and then confirms it. Both must lead to the same Markdown.
  for (const isComposed of [false, true]) {
    for (const [markdown, after, keys, then] of cases) {
      await word.call('setupText', markdown, 'md')
      await caretAfter(word, after)
      for (const key of keys) await page.keyboard.press(key)
      if (isComposed) await inputMethod.send('Input.dispatchKeyEvent', INPUT_METHOD_KEY)
      for (const text of isComposed ? [':', ':)'] : []) {
        // The caret is put behind the composed text, where it would be during writing.
        const caret = { selectionStart: text.length, selectionEnd: text.length }
        await inputMethod.send('Input.imeSetComposition', { text, ...caret })
        await nextFrame()
      }
      await page.keyboard.insertText('☺')
      expect.soft((await stored(word, 'md')).trim(), String(isComposed)).toBe(then)
    }
  }
})

// A fast drag produces few mouse events. Two moves over the target have to be enough for the words
// to be taken from the first line, which stays empty, and put before "end".
test('selected words are moved, however quickly they are pulled', async ({ openWord, page }) => {
  const word = await openWord('<p>word</p><p>end</p>')
  await select(word, 'word')
  const [from, to] = ['word', 'end'].map((text) => page.getByText(text, { exact: true }))
  await from!.hover({ position: { x: 10, y: 10 } })
  await page.mouse.down()
  for (const x of [1, 2]) await to!.hover({ position: { x, y: 10 } })
  await page.mouse.up()
  expect(await stored(word)).toBe(p('') + p('wordend'))
})

// Dropping a selection within itself has no sensible target. Taking the text out first and
// inserting it afterwards would change the blocks, so the whole action has to leave no trace.
test('selected text that is dropped on itself stays as it is', async ({ openWord, page }) => {
  const text = `${p('a')}<ul><li>many words</li><li>b</li></ul>`
  const word = await openWord(text)
  await page.keyboard.press('ControlOrMeta+Home')
  for (let line = 0; line < 2; line++) await page.keyboard.press('Shift+ArrowDown')
  const { x, y, width, height } = (await page.getByText('many words').boundingBox())!
  await page.mouse.move(x + 5, y + height / 2)
  await page.mouse.down()
  // The distance is limited by the width of the words, so the drop stays within the selected text.
  await page.mouse.move(x + Math.min(width, 40), y + height / 2, { steps: 5 })
  await page.mouse.up()
  expect(await stored(word)).toBe(text)
})

// The dropped lines take the form their target allows. A cell keeps one paragraph, so they are
// parted by breaks there, while in a quotation they become quoted lines. The neighbouring cell
// must not change.
test('lines that are dropped into a cell or a quotation tear neither', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const cells = (text: string) =>
    `<table><tbody><tr><td><p>${text}</p></td><td><p>next</p></td></tr></tbody></table>`
  const quotation = (...lines: string[]) => `<blockquote>${lines.map(p).join('')}</blockquote>`
  const cases: [html: string, then: string][] = [
    [p('one') + p('two') + cells('place'), p('') + cells('one<br>two<br>place')],
    [`<ul><li>one</li><li>two</li></ul>${quotation('place')}`, quotation('one', 'two', 'place')],
  ]
  for (const [html, then] of cases) {
    await word.call('setupText', html, 'html')
    await caretAfter(word, 'two')
    // Selecting upwards from behind "two" to the start of "one" covers both lines without the
    // border to what follows.
    await page.keyboard.press('Shift+ArrowUp')
    await page.keyboard.press('Shift+Home')
    await page.getByText('one').hover({ position: { x: 10, y: 10 } })
    await page.mouse.down()
    for (const x of [1, 2]) await page.getByText('place').hover({ position: { x, y: 10 } })
    await page.mouse.up()
    expect.soft((await stored(word)).replace(/ \w+span="1"/g, '')).toBe(then)
  }
})

// The first Enter opens an empty quoted line and the second takes it out of the quotation. That
// leaves two quotations with a plain line between them, where the answer is written.
test('an answer is written between two lines of a quotation', async ({ openWord, page }) => {
  const word = await openWord(`<blockquote>${p('one')}${p('two')}</blockquote>`)
  await caretAfter(word, 'one')
  for (const key of ['Enter', 'Enter', 'a']) await page.keyboard.press(key)
  const quoted = (line: string) => `<blockquote>${p(line)}</blockquote>`
  expect(await stored(word)).toBe(quoted('one') + p('a') + quoted('two'))
})

// The second cell has three lines, which makes the first one taller than its text. A drop into the
// blank area below "one" must count as a drop at the end of that text.
test('what is dropped into the empty part of a cell goes to the end of its text', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const row = (...cells: string[]) => `<tr><td><p>${cells.join('</p></td><td><p>')}</p></td></tr>`
  for (const [html, text] of [
    ['two', 'onetwo'],
    ['<ul><li>two<li>three</ul>', 'onetwo<br>three'],
  ] as const) {
    await word.call('setupText', `<table>${row('one', 'a<br>b<br>c')}</table>`, 'html')
    const { x, y, height } = (await page.locator('td').first().boundingBox())!
    // Twelve pixels above the lower edge of the cell is well below its one line. Two dropped items
    // join the paragraph as "onetwo" and "three", parted by a break.
    await dropHtml(word, html, x + 20, y + height - 12)
    const table = `<table><tbody>${row(text, 'a<br>b<br>c')}</tbody></table>`
    expect.soft((await stored(word)).replace(/ \w+span="1"/g, '')).toContain(table)
  }
})

// The whole text of the heading is dragged, but it lands before other words. These keep their
// paragraph, and the emptied heading stays as an empty heading.
test('a heading that is dropped before a text makes no heading of it', async ({
  openWord,
  page,
}) => {
  const word = await openWord('<h2>head</h2><p>text</p>')
  await select(word, 'head')
  await page.getByText('head').hover({ position: { x: 10, y: 10 } })
  await page.mouse.down()
  for (const x of [1, 2]) await page.getByText('text').hover({ position: { x, y: 10 } })
  await page.mouse.up()
  expect(await stored(word)).toBe(`<h2></h2>${p('headtext')}`)
})

// "c" joins the line at the caret, and the divider behind it has to come along even though it has
// no text. "b" stays a paragraph below it.
test('a divider that ends what is pasted stays', async ({ openWord }) => {
  const word = await openWord(p('a') + p('b'))
  await caretAfter(word, 'a')
  await pasteHtml(word, '<p>c</p><hr>')
  expect(await stored(word)).toBe(`${p('ac')}<hr>${p('b')}`)
})

// On some systems a middle click pastes at once, before the editor has moved its caret. The text
// must go to the place of the click and not to the old caret.
test('a middle click pastes where it was clicked, however soon', async ({ openWord, page }) => {
  const word = await openWord('<p>first</p><p>last</p>')
  // Both events are sent from a single function in the page, so no other work can run between the
  // press and the paste. The point is at the left edge of "first", hence the result "at first".
  await page.getByText('first').evaluate((line) => {
    const { left: clientX, top, height } = line.getBoundingClientRect()
    const place = { clientX, clientY: top + height / 2, bubbles: true }
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', 'at ')
    line.dispatchEvent(new MouseEvent('mousedown', { ...place, button: 1 }))
    line.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  })
  expect(await stored(word)).toBe(p('at first') + p('last'))
})

// The key for pasting may still be down, or down already, during a click. The click must then set
// the caret as usual and not select the block.
test('a click with Ctrl held, as for the next paste, is a click', async ({ openWord, page }) => {
  const word = await openWord('<p>first</p><ul><li>item</li></ul><p>last</p>')
  const click = (line: string, ...modifiers: 'Shift'[]) =>
    page.getByText(line).click({
      modifiers: ['ControlOrMeta', ...modifiers],
      position: { x: 0, y: 9 },
    })
  for (const line of ['first', 'item']) {
    await click(line)
    await page.keyboard.type('at ')
  }
  expect(await stored(word)).toBe(`${p('at first')}<ul><li>at item</li></ul>${p('last')}`)
  // With Shift as well, the click extends the selection from the caret to the start of "last".
  // That covers "item" and the border behind it, so "and " replaces both and "last" joins the
  // item.
  await click('last', 'Shift')
  await page.keyboard.type('and ')
  expect(await stored(word)).toBe(`${p('at first')}<ul><li>at and last</li></ul>`)
})

// An address alone, pasted over selected words, makes them a link and keeps the words. If the
// selection is an address itself, or the pasted text has more than one address, the selection is
// replaced instead.
test('an address is pasted over words as their link, and in place of another address', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const link = (text: string, address: string) => `<a href="${address}">${text}</a>`
  const [old, pasted] = ['https://a.test/', 'https://b.test/']
  const entry = 'rideva://view/default/1798904187521-aH1P'
  const both = [old, pasted].map((address) => link(address, address))
  // The newline behind the first address does not count as content, so it still links "this". In
  // "so" followed by an address the words are inserted as they are, and just the address becomes a
  // link.
  const cases: [given: string, selected: string, text: string, stored: string][] = [
    ['See this.', 'this', `${pasted}\n`, p(`See ${link('this', pasted)} now.`)],
    ['See this.', 'this', entry, p(`See ${link('this', entry)} now.`)],
    ['See |.', '|', `so ${entry}`, p(`See so ${link(entry, entry)} now.`)],
    [`See ${both[0]}.`, old, pasted, p(`See ${both[1]} now.`)],
    ['See this.', 'this', `${old}\n${pasted}`, p(`See ${both[0]}`) + p(`${both[1]} now.`)],
  ]
  for (const [given, selected, text, expected] of cases) {
    await word.call('setupText', p(given), 'html')
    await select(word, selected)
    await paste(word, { 'text/plain': text })
    // Typing goes on directly behind the link, and " now" must not become part of it.
    await page.keyboard.type(' now')
    expect.soft(await stored(word)).toBe(expected)
  }
})

// Blanks at the edges of copied words are significant when the words come from within a line, but
// not around a whole block. The sources mark them in different ways, as styled blanks,
// non-breaking spaces or a blank between tags.
test('words that are copied with the blanks around them stay apart from others', async ({
  openWord,
}) => {
  const word = await openWord()
  // The last case is a paragraph whose blanks are mere layout, so "lies" is joined to "so" and
  // "it" directly. In the case before it, the blank ahead of the end marker is kept and the
  // newline after it is dropped.
  const cases = [
    ['<span style="white-space: break-spaces"> lies </span>', 'so lies it'],
    ['<span><span>&nbsp;</span>lies<span>&nbsp;</span></span>', 'so lies it'],
    ['<!--StartFragment--><b>lies</b> <!--EndFragment-->\n', 'so<strong>lies</strong> it'],
    ['\n<p> lies </p>\n', 'soliesit'],
  ]
  for (const [copied, expected] of cases) {
    await word.call('setupText', p('so|it'), 'html')
    // The bar is a placeholder for the caret: it is selected so that the paste replaces it.
    await select(word, '|')
    await paste(word, { 'text/html': copied! })
    expect.soft(await stored(word)).toBe(p(expected!))
  }
})

// The link has to end where the address ends. Brackets, quotation marks and full stops next to it,
// Chinese ones included, stay outside, and a letter directly before the paste must not prevent the
// link.
test('a pasted address links to its last letter, whatever stands before it', async ({
  openWord,
}) => {
  const word = await openWord()
  const link = (text: string, address = text) => `<a href="${address}">${text}</a>`
  const address = 'https://a.test/page'
  const shown = link('www.a.test', 'https://a.test/login')
  // The last case is a link that shows one address and leads to another. It has to keep its own
  // target and not get one derived from the words it shows.
  const cases: [before: string, pasted: Record<string, string>, stored: string][] = [
    ['see the ', { 'text/plain': `${address} ` }, `see the ${link(address)} `],
    ['page', { 'text/plain': `(${address})` }, `page(${link(address)})`],
    [
      '',
      { 'text/plain': `“${address}.” 见 ${address}。好` },
      `“${link(address)}.” 见 ${link(address)}。好`,
    ],
    ['page', { 'text/html': `<b>so</b> ${address}` }, `page<strong>so</strong> ${link(address)}`],
    ['test', { 'text/html': shown }, `test${shown}`],
  ]
  for (const [before, pasted, expected] of cases) {
    await word.call('setupText', p(`${before}|`), 'html')
    await select(word, '|')
    await paste(word, pasted)
    expect.soft(await stored(word)).toBe(p(expected))
  }
})

// Covers what the host is told over the life of a text. Loading it and setting options must send
// no report of unsaved changes or of history, even though the editor adds to the text by itself.
test('edits are reported, and a load is neither dirty nor undoable', async ({ openWord, page }) => {
  // The rule at the end makes the editor add a paragraph.
  const word = await openWord('<p>hello  world</p><hr>')
  await word.call('configureEditable', false)
  await word.call('configureScrollMode', 'padding')
  // The counts reach the host after a delay, so they are polled. The four letters of "more" later
  // raise the characters from 13 to 17 and the words from 2 to 3.
  await expect.poll(() => word.last('wordCharCount')).toEqual({ wordCount: 2, charCount: 13 })
  expect([await word.sent('dirty'), await word.sent('history')]).toEqual([[], []])

  await word.call('requestFocusAt', 'end')
  await page.keyboard.type('more')
  await expect.poll(() => word.last('wordCharCount')).toEqual({ wordCount: 3, charCount: 17 })
  // Four letters give one message, since what can be undone changes with the first letter only.
  expect(await word.sent('history')).toEqual([{ canUndo: true, canRedo: false }])

  await word.call('save')
  await word.call('history', 'undo')
  expect(await word.last('history')).toMatchObject({ canRedo: true })
  await page.keyboard.press('ControlOrMeta+Shift+z')
  expect(await stored(word)).toContain('more')
  // Unsaved state is reported when it changes and not for each edit, so the typing, the save, the
  // undo and the redo together give three messages.
  expect(await word.sent('dirty')).toEqual(
    [true, false, true].map((dirtyState) => ({ dirtyState })),
  )

  // The old text is emptied and a new one loaded. Undo must not reach behind the load, as it would
  // bring the previous text into the new one.
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.press('Backspace')
  await word.call('setupText', '<p>other</p>', 'html')
  await word.call('history', 'undo')
  expect(await stored(word)).toBe(p('other'))
  expect(await word.last('history')).toEqual({ canUndo: false, canRedo: false })
  // After a style is changed in the loaded text, one undo takes back the style and stops at the
  // text as it was loaded.
  await word.call('toggle', 'h1')
  await word.call('history', 'undo')
  expect(await stored(word)).toBe(p('other'))
})

// Text can arrive from the host through `typeText` without keys. It has to be a step apart from
// the words typed after it, so the undo takes " later" and leaves "early".
test('words that came before the editor stay when the next ones are undone', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  await word.call('typeText', 'early')
  await word.call('requestFocusAt', 'end')
  await page.keyboard.type(' later')
  await page.keyboard.press('ControlOrMeta+z')
  expect(await stored(word)).toBe(p('early'))
})

// The host draws its buttons from these messages, so they have to follow the caret, and they are
// repeated only when something differs.
test('the host hears what is active and how a list item can move', async ({ openWord }) => {
  const word = await openWord(
    '<h2><b>bold</b> head</h2><ul><li>one</li><li>two</li></ul><p><span style="color: red">red</span></p>',
  )
  const states = () => word.last<WordActiveStates>('activeStates')
  expect(await states()).toMatchObject({ color: 'red', paragraph: true })

  await caretAfter(word, 'bo')
  const heading = { active: true, level: 2 }
  expect(await states()).toMatchObject({ heading, bold: true, paragraph: false, color: '' })
  // Moving the caret by one letter within the same bold word changes no state, so the list of
  // messages must stay the same.
  const before = await word.sent('activeStates')
  await caretAfter(word, 'bol')
  expect(await word.sent('activeStates')).toEqual(before)

  await caretAfter(word, 'two')
  expect(await states()).toMatchObject({ bulletList: true, heading: { active: false, level: 0 } })
  // "two" can be moved in because an item stands above it to take it. Once it is nested it is the
  // first item of its list, has none above it there, and can only be moved out.
  expect(await word.last('liftSink')).toEqual({ canLift: true, canSink: true })
  await word.call('sink')
  expect(await stored(word)).toContain('<li>one<ul><li>two</li></ul></li>')
  expect(await word.last('liftSink')).toEqual({ canLift: true, canSink: false })
  await word.call('lift')
  expect(await stored(word)).toContain('<li>one</li><li>two</li>')
})

// Searches run over the text regardless of marks, so "cut" is found although half of it is in
// italics. A line break parts words, so "c" and "at" on two lines do not count as "cat".
test('find and replace', async ({ openWord, page }) => {
  const original = p('<strong>Cat</strong> c<em>ut</em> concatenate') + p('c<br>at cot')
  const word = await openWord(original)
  // A hit that crosses a change of marks can be shown in several elements, so the first one is
  // enough to tell which hit is active.
  const active = page.locator('.search-result.active').first()

  // The plain search finds "Cat" and the "cat" in "concatenate". With both options on, the first
  // fails for its capital letter and the second for being part of a word, which leaves none. The
  // unclosed bracket is no valid pattern and has to give 0 instead of an error. "c.t" as a whole
  // word finds Cat, cut and cot.
  expect(await word.call('startFind', 'cat', false, false)).toBe(2)
  expect(await word.call('startFind', 'cat', true, true)).toBe(0)
  expect(await word.call('startFind', '(cat', false, false)).toBe(0)
  expect(await word.call('startFind', 'c.t', false, true)).toBe(3)
  // Three hits give two marks beside the text, since Cat and cut stand in the same paragraph.
  await expect(page.locator('#scrollIndicator > div')).toHaveCount(2)

  // Going back from the first hit leads round to the last, "cot". Two steps forward then pass
  // "Cat" and reach "cut", which is replaced by nothing, and "cot" becomes active.
  await word.call('findPrev')
  await expect(active).toHaveAttribute('data-term', 'cot')
  await word.call('findNext')
  await word.call('findNext')
  await word.call('replace', '', false)
  await expect(active).toHaveAttribute('data-term', 'cot')
  await word.call('history', 'undo')

  // The angle brackets must arrive as text and not as an element. The hit in bold keeps its mark,
  // and one undo takes back all the replacements together.
  await word.call('replace', '<tiger>', true)
  expect(await page.locator('.text2').innerText()).toMatch(/^<tiger> <tiger> conc.*at <tiger>$/s)
  await expect(page.locator('.text2 strong')).toHaveText('<tiger>')
  await word.call('history', 'undo')
  expect(await stored(word)).toBe(original)

  await word.call('endFind')
  await expect(page.locator('.search-result, #scrollIndicator > div')).toHaveCount(0)
})

// Menus of the host take the focus away, so the selection has to be saved and brought back. The
// wrapped word shows that the whole selection returned and not just the caret.
test('the selection can be read, wrapped and restored', async ({ openWord, page }) => {
  const word = await openWord('<p>a word</p><p>b</p>')
  await page.keyboard.press('ControlOrMeta+a')
  // Two paragraphs are read as two lines with a single newline between them.
  expect(await word.call('getSelectedText')).toBe('a word\nb')

  await select(word, 'word')
  await word.call('saveFocus')
  await word.call('requestFocusAt', 'end')
  await word.call('restoreAndRequestFocus')
  await word.call('wrapText', '«', '»')
  expect(await stored(word)).toBe(p('a «word»') + p('b'))
})

// No wait stands between the request for focus and the key. If the editor restored its caret later
// than that, "just " would land at the old place and not before "a word".
test('Home, pressed as soon as the text has the focus, leads to its start', async ({
  openWord,
  page,
}) => {
  const word = await openWord('<p>a word</p>')
  await page.locator('.text2').evaluate((surface) => (surface as HTMLElement).blur())
  await word.call('requestFocus')
  await page.keyboard.press('Home')
  await page.keyboard.type('just ')
  await expect(page.locator('.text2')).toHaveText('just a word')
})

// Links are limited to 1000 in one paste, but the limit may not shorten the text. All 1100
// addresses, 12100 characters with their blanks, must be there, the last hundred as plain words.
test('all of thousands of pasted addresses are kept', async ({ openWord, page }) => {
  const word = await openWord()
  const addresses = 'http://a.b '.repeat(1100)
  await paste(word, { 'text/plain': addresses })
  await expect(page.locator('.text2 a')).toHaveCount(1000)
  expect(await page.locator('.text2').textContent()).toBe(addresses)
})

// Hebrew runs from right to left, so ArrowLeft moves forward and ArrowRight back. The first press
// leads onto the divider and the second into the next line. The signs show the caret at the start
// of the second line and, on the way back, at the end of the first.
test('the arrows lead past a divider between Hebrew lines', async ({ openWord, page }) => {
  const word = await openWord('<p>שלום</p><hr><p>תודה</p>')
  await caretAfter(word, 'שלום')
  for (const key of ['ArrowLeft', 'ArrowLeft', '!', 'Home', 'ArrowRight', 'ArrowRight', '?'])
    await page.keyboard.press(key)
  expect(await stored(word)).toBe(`${p('שלום?')}<hr>${p('!תודה')}`)
})

// Wide pictures break a paragraph into several visible lines, and the arrows have to visit these
// one after the other without skipping one or getting stuck.
test('the arrows lead from line to line past large pictures and empty lines', async ({
  openWord,
  page,
}) => {
  const picture = '<img src="http://127.0.0.1:9/a.png" style="width: 2000px; height: 90px">'
  const word = await openWord(
    `<p>top</p><p>one${picture}two<br><br>three<br>${picture}<br>four</p><p>end</p>`,
  )
  // One step is made for each letter, and Home puts the letter at the start of the line reached.
  // The way up is written in small letters in front of the capitals of the way down, so "bBtwo"
  // shows that both ways stopped at that line.
  const write = async (key: string, letters: string) => {
    for (const letter of letters) {
      for (const press of [key, 'Home', letter]) await page.keyboard.press(press)
      // The second picture is a line without letters.
      if (letter === 'D' || letter === 'e') await page.keyboard.press(key)
    }
  }
  await caretAfter(word, 'top')
  await write('ArrowDown', 'ABCDEF')
  await write('ArrowUp', 'edcbat')
  const lines = await page.locator('.text2').innerText()
  // Any run of blanks or line breaks is reduced to one blank, because the exact breaks around
  // pictures do not matter here, just the order of lines and letters.
  expect(lines.split(/\s+/).join(' ')).toBe('ttop aAone bBtwo cC dDthree eEfour Fend')

  await caretAfter(word, 'one')
  // The selection from "one" down by one line may take the picture and words near it, but deleting
  // it must not reach as far as the line "dDthree".
  for (const key of ['Shift+ArrowDown', 'Delete']) await page.keyboard.press(key)
  await expect(page.locator('.text2')).toContainText('dDthree')
})

// The pasted content ends with an empty paragraph. The caret has to be in that last line after the
// paste, so "Two" follows "One" and does not land in front of it.
test('the first words after a paste into a new text stand behind it', async ({
  openWord,
  page,
}) => {
  for (const above of ['<h1>One</h1>', '<ul><li>One</li></ul>']) {
    const word = await openWord()
    await pasteHtml(word, `${above}<p><br></p>`)
    await page.keyboard.type('Two')
    await expect(page.locator('.text2')).toHaveText(/^One\s*Two$/)
  }
})
