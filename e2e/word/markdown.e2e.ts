/*
 * Drives the editor on Markdown documents, from typing, pasting and dragging to changes that a
 * host asks for. Most tests open a text with 'md', place the caret, act through real keys or
 * word.call, and compare the Markdown that stored gives back. Messages that the editor sends out
 * are read with word.last and word.sent. Operations work at the current selection, so the caret
 * has to be placed before the call that depends on it.
 */
import { caretAfter, expect, p, paste, pasteHtml, stored, test } from '../frames/wordPage'

test('a formula is typed, typeset and edited', async ({ openWord, page }) => {
  const word = await openWord('', 'md')
  // Only the second pair of dollars makes a formula: the first opens before a space, so "$ 5$"
  // stays plain text. The zeros of 007 must survive, which a conversion to a number would lose.
  await page.keyboard.type('$ 5$ or $007$')
  const formula = page.locator('[data-type="inline-tex"]')
  await expect(formula.locator('.katex-html')).toHaveText('007')

  await formula.click()
  await page.getByTitle('Edit').click()
  expect(await word.last('open')).toEqual({ what: 'inlinetex', val: '007' })
  // The brace is never closed, so KaTeX cannot parse the value. The error has to show inside the
  // same formula, with the words around it untouched.
  await word.call('update', 'tex', '\\frac{')
  await expect(formula.locator('.katex-error')).toBeVisible()
  await expect(page.locator('.text2')).toContainText('$ 5$ or')
})

test('a line that becomes code keeps its formula, note and photo', async ({ openWord, page }) => {
  const word = await openWord('a $ x $[^n] ![b](c.png) d', 'md')
  await word.call('toggle', 'codeblock')
  // Code holds nothing but text, so formula and note are written out as their source, while the
  // photo moves below the block. The two spaces before "d" are those that stood on either side of
  // it.
  expect(await stored(word, 'md')).toBe('```\na $x$[^n]  d\n```\n![b](c.png)')
  await word.call('history', 'undo')
  await word.call('requestFocusAt', 'start')
  await page.keyboard.type('``` ')
  // Typed backticks do not turn this line into code as the toggle did. They stay text and are
  // escaped, and the photo keeps its place.
  expect(await stored(word, 'md')).toBe('\\`\\`\\` a $ x $[^n] ![b](c.png) d')
})

test('"@" offers the bibliography, and neighbouring citations join', async ({ openWord, page }) => {
  const word = await openWord('', 'md')
  // The ids mix upper and lower case, and the number 0 must not be dropped as falsy: it comes back
  // as '0'. The entry without a type is not listed.
  const bib = ['b2', 'A1', 'a3', 0].map((id) => ({ id, type: 'book' }))
  await word.call('update', 'bib', JSON.stringify([...bib, { id: 'a-untyped' }]), 'json')
  expect(await word.call('bibIds')).toEqual(['b2', 'A1', 'a3', '0'])
  const offered = page.locator('[data-type="suggestion-popup"] button')

  await page.keyboard.type('@a')
  // The letter matches in either case, and the offers keep the order of the bibliography. ArrowUp
  // from the first one wraps round to the last, so Enter takes a3.
  await expect(offered).toHaveText(['A1', 'a3'])
  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Enter')
  await page.keyboard.type('@b')
  await offered.getByText('b2').click()
  await word.call('requestFocusAt', 'start')
  await page.keyboard.type('@0')
  await page.keyboard.press('Enter')
  await expect(offered).toHaveCount(0)

  // The citations were chosen as a3, b2 and 0, the last one at the start of the text. They merge
  // into one, ordered by place and not by time.
  await page.getByRole('button', { name: '(@0;@a3;@b2)' }).click()
  expect(await word.last('open')).toEqual({ what: 'citation', val: '@0;@a3;@b2', val2: 'true' })
  await expect(page.locator('[data-type="citation"].ProseMirror-selectednode')).toBeVisible()
  await word.call('update', 'citation', '[x; ]', 'nowrap')
  expect(await stored(word, 'md')).toMatch(/\n\[@x\]\n?$/)
})

test('the arrows choose a citation, and no other line, while some are offered', async ({
  openWord,
  page,
}) => {
  const word = await openWord('', 'md')
  const bib = ['a1', 'a2'].map((id) => ({ id, type: 'book' }))
  await word.call('update', 'bib', JSON.stringify(bib), 'json')
  await page.keyboard.type('above')
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('@a')
  await expect(page.locator('[data-type="suggestion-popup"] button')).toHaveText(['a1', 'a2'])
  // Were the keys to reach the text, ArrowUp would move the caret into "above" and Enter would
  // break the line. Wrapping from a1 to a2 shows that the popup took both.
  for (const key of ['ArrowUp', 'Enter']) await page.keyboard.press(key)
  await expect(page.locator('[data-type="citation"]')).toHaveText(/a2/)
})

test('Enter ends a line after an "@" that begins no citation', async ({ openWord, page }) => {
  const word = await openWord('', 'md')
  await page.keyboard.type('Meet me @home\nTomorrow')
  expect((await stored(word, 'md')).trim()).toBe('Meet me @home\nTomorrow')
})

test('a footnote is written below its sentence, takes line breaks, and goes when it is empty', async ({
  openWord,
  page,
}) => {
  const word = await openWord('Text and more', 'md')
  await caretAfter(word, 'Text')
  // The brackets and parentheses round the name are stripped, so this is stored as [^1].
  await word.call('insert', 'reference', '[(1)]')
  await word.call('insert', 'footnote', '1')
  await page.keyboard.type('a\nb')
  const footnote = page.locator('[data-type="footnote"]')
  // Enter inside the footnote makes a line break, so both lines are found in one single paragraph.
  expect(await footnote.locator('p').innerText()).toBe('a\nb')

  // Only the footnote is renamed; the reference in the sentence stays [^1].
  await word.call('update', 'footnote', '[2]')
  expect(await stored(word, 'md')).toMatch(/^Text\[\^1\] and more\s+\[\^2\]: a/)
  // The presses remove "b", the line break, "a", and finally the empty footnote itself.
  for (let presses = 0; presses < 4; presses++) await page.keyboard.press('Backspace')
  await expect(footnote).toHaveCount(0)
  expect((await stored(word, 'md')).trim()).toBe('Text[^1] and more')
})

test('a footnote that is dragged onto a line goes beside it, and a formula into it', async ({
  openWord,
  page,
}) => {
  const word = await openWord('Sum: $ x $\nwords\n\n[^n]: note', 'md')
  const place = { targetPosition: { x: 20, y: 10 } }
  const line = page.locator('p', { hasText: 'words' })
  await page.locator('.dragHandle').dragTo(line, place)
  await expect(page.locator('.text2 p')).toHaveText([/^Sum/, 'note', 'words', ''])
  await page.locator('[data-type="inline-tex"]').dragTo(line, place)
  // The formula may land between any two letters of "words", since the exact place depends on the
  // width of the font. Hence the loose pattern.
  expect(await stored(word, 'md')).toMatch(/^Sum:\n\nw\w*\$ x \$\w*s\n/)
})

test('lines that are pasted into a footnote are lines of it', async ({ openWord, page }) => {
  const word = await openWord('', 'md')
  // Each row names the key pressed once the caret stands behind "a", with 'a' itself meaning none.
  // Lines after the first are indented by four spaces, as Markdown needs to count them as part of
  // the footnote.
  for (const [place, note] of [
    ['a', 'aone\n    two\n\n    b'],
    ['Home', 'one\n    twoa\n\n    b'],
    ['Enter', 'a\n    one\n    two\n\n    b'],
    ['ArrowDown', 'a\n    one\n    two\n    b'],
  ] as const) {
    await word.call('setupText', '[^1]: a\n\n    b', 'md')
    await caretAfter(word, 'a')
    if (place !== 'a') await page.keyboard.press(place)
    await paste(word, { 'text/plain': 'one\ntwo' })
    expect.soft(await stored(word, 'md'), place).toBe(`[^1]: ${note}`)
  }
})

test('what stands above or below the line is kept when something else changes', async ({
  openWord,
  page,
}) => {
  const word = await openWord('10<sup>6</sup> g CO<sub>2</sub> **m<sup>2</sup>**, or', 'md')
  await page.keyboard.type(' more')
  // Bold is written separately for the raised part, so one bold run around "m" and its exponent
  // comes back as two.
  expect(await stored(word, 'md')).toBe(
    '10<sup>6</sup> g CO<sub>2</sub> **m**<sup>**2**</sup>, or more',
  )
})

test('formulas, notes and citations are copied into an entry, and into other programs', async ({
  openWord,
  page,
}) => {
  const text = 'So $x^2$ here[^1] and [@doe].\n[^1]: A note'
  await openWord(text, 'md')
  await page.keyboard.press('ControlOrMeta+a')
  const copied = await page.locator('.text2').evaluate((surface) => {
    const clipboardData = new DataTransfer()
    surface.dispatchEvent(new ClipboardEvent('copy', { clipboardData, cancelable: true }))
    const { types } = clipboardData
    return Object.fromEntries(types.map((type) => [type, clipboardData.getData(type)]))
  })
  expect(copied['text/plain']?.trim()).toBe(text)
  const shown = copied['text/html']?.replace(/<[^>]+>/g, '')
  expect(shown).toContain('So $x^2$ here[^1] and [@doe].')

  const entry = await openWord()
  await paste(entry, copied)
  await expect(page.locator('.text2')).toContainText('So $x^2$ here[^1] and [@doe].')
  expect(await stored(entry)).toBe(
    p(
      'So <span data-type="inline-tex" tex="x^2">x^2</span> here' +
        '<span data-type="reference" name="1">1</span> and ' +
        '<span data-type="citation" name="@doe" wrapped="false">@doe</span>.',
    ) + `<div data-type="footnote" name="1">${p('A note')}</div>`,
  )
})

test('a displayed formula is pasted into a footnote and a cell as one of their line', async ({
  openWord,
}) => {
  const word = await openWord('', 'md')
  for (const [line, saved] of [
    ['a[^1]\n\n[^1]: note', '[^1]: note$ x $'],
    ['| cell |\n| - |', 'cell$ x $'],
  ] as const) {
    await word.call('setupText', line, 'md')
    await caretAfter(word, /note|cell/.exec(line)![0])
    await pasteHtml(
      word,
      '<div data-type="block-tex" tex="x" data-own-slice="md" data-pm-slice="0 0 []"></div>',
    )
    expect.soft(await stored(word, 'md')).toContain(saved)
  }
})

test('the front matter is kept beside the document', async ({ openWord }) => {
  const word = await openWord('---\ndraft: true # yet\n---\nText', 'md')
  // Neither broken JSON nor a value sent without a format changes anything: the original line
  // comes back with its comment, and no 'dirty' message is sent.
  await word.call('update', 'yaml', '{ broken', 'json')
  await word.call('update', 'yaml', 'a: 1')
  await word.call('requestYaml2', 'edit', 'yaml')
  expect(await word.last('yaml')).toEqual({ postAction: 'edit', val: 'draft: true # yet\n' })
  expect(await word.sent('dirty')).toEqual([])

  await word.call('content', 'share', 'html|json')
  expect(await word.last('content')).toMatchObject({ postAction: 'share', data2: '{"draft":true}' })

  await word.call('update', 'yaml', 'phone: 0791234567\n', 'yaml')
  // JSON is merged into the existing lines. The phone number equals the one already there, so its
  // line keeps the leading zero, and only draft is added.
  await word.call('update', 'yaml', '{"phone":791234567,"draft":false}', 'json')
  expect(await stored(word, 'md')).toBe('---\nphone: 0791234567\ndraft: False\n---\n\nText')

  await word.call('update', 'yaml', '{"a":1}', 'yaml')
  expect(await stored(word, 'md')).toBe('---\na: 1\n---\n\nText')

  await word.call('update', 'yaml', '', 'json')
  expect((await stored(word, 'md')).trim()).toBe('Text')
  // Four updates changed the front matter by now, yet the host was told once.
  expect(await word.sent('dirty')).toEqual([{ dirtyState: true }])

  // Empty front matter keeps its two fences, and a line that is not valid YAML is kept as it was
  // written.
  for (const yaml of ['', 'title: A: B\n']) {
    await word.call('setupText', `---\n${yaml}---\nText`, 'md')
    expect(await stored(word, 'md')).toBe(`---\n${yaml}---\n\nText`)
    expect(await word.call('yaml')).toBe(yaml)
  }
  await word.call('update', 'yaml', '', 'yaml')
  expect(await stored(word, 'md')).toBe('Text')
})

test('underlining, which Markdown lacks, takes no other format away', async ({
  openWord,
  page,
}) => {
  const word = await openWord('a ~~b~~ c', 'md')
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.press('ControlOrMeta+u')
  await page.keyboard.press('End')
  await page.keyboard.type('d')
  expect(await stored(word, 'md')).toBe('a ~~b~~ cd')
})
