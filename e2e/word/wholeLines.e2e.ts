/*
 * Runs a Tiptap editor in a real page and checks that lines moved by paste, drop or cut, or left
 * behind by a deletion, keep their kind and leave their neighbours alone. In the first test,
 * marker words steer everything: text beginning with "s" is what moves, and "done" marks where it
 * goes. The helpers find both by searching the document, so fixtures must keep these words. Both
 * drop and copyAndPaste act on the current selection, so selectLines or select has to run first.
 * Later tests mostly use the real mouse and keyboard and compare stored HTML.
 */
import type { TiptapEditorHTMLElement } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { caretAfter, expect, p, select, stored, test, type WordFrame } from '../frames/wordPage'

/**
 * The kind may carry attributes, so the closing tag takes just its first two letters: 'ul
 * class="task"' closes as "ul".
 */
const list = (kind: string, ...items: string[]) =>
  `<${kind}>${items.map((item) => `<li>${item}</li>`).join('')}</${kind.slice(0, 2)}>`
/**
 * An item whose text begins with "done" comes out checked, so losing its tick in a move shows up
 * in a comparison. Nested tasks that were already marked no longer match "<li>done" and are not
 * marked twice.
 */
const tasks = (...items: string[]) =>
  list('ul class="task"', ...items).replaceAll('<li>done', '<li data-checked="true">done')
const quote = (...lines: string[]) => `<blockquote><p>${lines.join('</p><p>')}</p></blockquote>`
const table = (cell: string) => `<table><tr><td>${cell}</td></tr></table>`

/** Each is selected from the first line that begins with "s" to the last one. */
const SELECTIONS = [
  `<p>s1</p>${list('ul', 's2', 's3')}`,
  `<p>s1</p>${tasks('s2', 'rest')}`,
  `${list('ol', 's1', 's2')}<p>s3</p>`,
  `<p>s1</p><hr><p>s2</p>`,
  `<h2>s1</h2>${quote('s2', 's3')}`,
  `${quote('rest', 's1')}<p>s2</p>`,
  `<p>s1</p><pre><code>s2</code></pre>`,
  `<p>s1</p>${table('s2')}<p>s3</p>`,
  list('ul', `rest${list('ul', 's1')}`, 's2', 'rest'),
  tasks(`rest${tasks(`rest${tasks('s1')}`, 's2')}`, 's3'),
  list('ul', `rest${list('ul', 's1', 's2')}`),
  list('ul', `s1${list('ul', 's2', 'rest')}`),
]

/** Without the end of their line, these would be mere words. */
const SINGLE_LINES = ['<p>s1</p>', list('ol', 's1', 'rest'), quote('rest', 's1', 'rest')]

/** They are pasted before "done". */
const PLACES = [
  '<h2>done</h2>',
  '<p>over<br>done</p>',
  list('ul', 'done', 'next'),
  list('ol', 'over', 'done', 'next'),
  tasks('done', 'next'),
  tasks('over', `done${tasks('next')}`),
  tasks(`over${list('ul', 'over', 'done')}`, 'next'),
  list('ul', '<p>over</p><p>done</p>'),
  quote('done', 'next'),
  quote('over', 'done'),
]

/** What stands on each line, and what makes it the line that it is. */
const linesOn = ({ page }: WordFrame): Promise<string[]> =>
  page.locator('.text2').evaluate((surface) => {
    const { editor } = surface as TiptapEditorHTMLElement
    const lines: string[] = []
    const read = (node: Node, holders: Node[]) => {
      // Containers are walked with the path of their ancestors. A horizontal rule is neither a
      // textblock nor a parent, so it adds no line.
      if (!node.isTextblock) return node.forEach((inner) => read(inner, [...holders, node]))
      const [holder, group] = holders.toReversed()
      // The list type is noted just for the first block of an item, since a second paragraph in
      // the same item has no bullet or number of its own.
      const isItem = group?.type.isInGroup('list') && holder!.firstChild === node
      const level = holders.filter(({ type }) => type.isInGroup('list')).length
      const look = [node.type.name, isItem && group!.type.name, holder!.attrs.checked, level]
      // Leaves such as a hard break are read as newlines, so "over<br>done" counts as two lines,
      // just as two lines of code do.
      const text = node.textBetween(0, node.content.size, '\n', () => '\n')
      for (const line of text.split('\n')) lines.push(`${line} ${look.join(' ')}`)
    }
    read(editor!.state.doc, [])
    return lines
  })

/** From the start of the first to the end of the last, or to the start of the next line, as Shift+Down does. */
async function selectLines(frame: WordFrame, isToNext = false): Promise<void> {
  // The function runs in the browser and can't see variables of the test, so the flag is handed
  // over as an argument.
  await frame.page.locator('.text2').evaluate((surface, isToNext) => {
    const { editor } = surface as TiptapEditorHTMLElement
    const places: number[] = []
    let next = 0
    editor!.state.doc.descendants(({ text, isTextblock }, position) => {
      // Holds the inside of the first textblock after the latest "s" text, because every such text
      // resets it to 0. In <p>s1</p><h2>after</h2>, "s1" spans 1 to 3 and the heading opens at 4,
      // so the selection runs from 1 to 3, or to 5 with isToNext.
      if (isTextblock) next ||= position + 1
      if (!text?.startsWith('s')) return
      places.push(position, position + text.length)
      next = 0
    })
    editor!.commands.setTextSelection({ from: places[0]!, to: isToNext ? next : places.at(-1)! })
  }, isToNext)
}

/** Moves what is selected as the mouse would, to the left edge of a word, or into the gap above it. */
async function drop(frame: WordFrame, isAbove = false): Promise<void> {
  await frame.page.locator('.text2').evaluate((surface, isAbove) => {
    const { view, state } = (surface as TiptapEditorHTMLElement).editor!
    let place = 0
    state.doc.descendants(({ text }, position) => {
      // The last text that contains "done" wins. The offset matters in code, where one text node
      // holds several lines.
      if (text?.includes('done')) place = position + text.indexOf('done')
    })
    const { left: clientX, top, bottom } = view.coordsAtPos(place)
    const dataTransfer = new DataTransfer()
    const { slice } = view.serializeForClipboard(state.selection.content())
    // A dispatched drop has no dragstart before it, so the state that ProseMirror would have kept
    // from one is set by hand. With move set, the drop also deletes the selected source.
    Object.assign(view, { dragging: { slice, move: true } })
    // Halfway down the line points at the word itself, while 5 pixels above its top points into
    // the gap between two blocks.
    const clientY = isAbove ? top - 5 : (top + bottom) / 2
    surface.dispatchEvent(new DragEvent('drop', { clientX, clientY, dataTransfer }))
  }, isAbove)
}

/**
 * ArrowLeft collapses the selection of "done" to its start, so the paste replaces nothing. The
 * copied lines also stay where they were, unlike with drop.
 */
async function copyAndPaste(frame: WordFrame): Promise<void> {
  await frame.page.keyboard.press('ControlOrMeta+c')
  await select(frame, 'done')
  await frame.page.keyboard.press('ArrowLeft')
  await frame.page.keyboard.press('ControlOrMeta+v')
}

for (const [name, move, isToNext] of [
  ['pasted', copyAndPaste, false],
  ['dropped', drop, false],
  ['selected up to the next line, and dropped', drop, true],
] as const) {
  test(`whole lines, ${name}, go above a line, which stays what it is`, async ({ openWord }) => {
    const selections = isToNext ? [...SELECTIONS, ...SINGLE_LINES] : SELECTIONS
    const word = await openWord()
    for (const place of PLACES) {
      for (const lines of selections) {
        // "between" keeps the goal and the source from touching, and "after" guarantees a next
        // line for selectLines to reach.
        const html = `${place}<p>between</p>${lines}<h2>after</h2>`
        await word.call('setupText', html, 'html')
        const before = await linesOn(word)
        await selectLines(word, isToNext)
        await move(word)
        const after = await linesOn(word)

        const isMoved = (line: string) => /^s\d/.test(line)
        const at = after.findIndex((line) => line.startsWith('done'))
        const moved = before.filter(isMoved).map((line) => line.slice(0, 2))
        const above = after.slice(at - moved.length, at).map((line) => line.slice(0, 2))
        expect.soft(above, html).toEqual(moved)
        // A move may leave an empty line behind.
        const others = (all: string[]) => all.filter((line) => /^\w/.test(line) && !isMoved(line))
        // Lines that did not move must match in look as well as text. Sources that remain after a
        // paste are filtered out by isMoved, and an empty line starts with a space, so /^\w/ skips
        // it.
        expect.soft(others(after), html).toEqual(others(before))
        // One undo has to restore everything, so a move that took two history steps would fail
        // here.
        await word.call('history', 'undo')
        expect.soft(await linesOn(word), html).toEqual(before)
      }
    }
  })
}

test('a line that is dropped between two others changes neither', async ({ openWord }) => {
  const word = await openWord('<p>over</p><h2>done</h2><p>s1</p><h2>after</h2>')
  await selectLines(word, true)
  await drop(word, true)
  expect(await stored(word)).toBe(`${p('over')}${p('s1')}<h2>done</h2><h2>after</h2>`)
})

test('an item that is dropped behind another line of a list is the next item', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const nested = list('ul', `b${list('ul', 'c')}`)
  // The dragged line takes on the list it lands in: a bullet becomes a number, and a plain
  // paragraph becomes a sub-item next to "c". The checked state of "done" travels with it.
  const cases: [html: string, line: string, place: string, then: string][] = [
    [list('ul', 'a', 'b', 'c'), 'a', 'b', list('ul', 'b', 'a', 'c')],
    [list('ul', 'a', 'b', 'c'), 'a', 'c', list('ul', 'b', 'c', 'a')],
    [list('ul', 'a') + list('ol', 'b'), 'a', 'b', list('ol', 'b', 'a')],
    [tasks('done', 'b'), 'done', 'b', tasks('b', 'done')],
    [p('a') + nested, 'a', 'c', list('ul', `b${list('ul', 'c', 'a')}`)],
  ]
  for (const [html, line, place, then] of cases) {
    await word.call('setupText', html, 'html')
    // Exact matching keeps a single letter from matching inside longer text, and boundingBox
    // throws if several elements match, so the letters in a case must be unique.
    const edges = [line, place].map((text) => page.getByText(text, { exact: true }).boundingBox())
    const [from, to] = await Promise.all(edges)
    // The triple click selects the line, and pressing again on that selection starts a native
    // drag. Moving in several steps gives the browser the intermediate mouse events that a drag
    // needs.
    await page.mouse.click(from!.x + 4, from!.y + 9, { clickCount: 3 })
    await page.mouse.down()
    await page.mouse.move(to!.x + 200, to!.y + 9, { steps: 5 })
    await page.mouse.up()
    expect.soft(await stored(word), `${line} behind ${place} of ${html}`).toBe(then)
  }
})

test('a line that is dropped under the last one, or on an empty one, stays what it is', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const empty = p('') + p('c')
  // A heading does not turn into an item below a list, and a numbered item dropped after a
  // paragraph gets a numbered list of its own. The empty paragraph must survive in place.
  const cases: [html: string, then: string][] = [
    [p('a') + p('b') + p('z'), p('b') + p('z') + p('a')],
    [`<h2>a</h2>${list('ul', 'z')}`, `${list('ul', 'z')}<h2>a</h2>`],
    [list('ul', 'a', 'b', 'z'), list('ul', 'b', 'z', 'a')],
    [tasks('a', 'b', 'z') + empty, tasks('b', 'z', 'a') + empty],
    [list('ol', 'a', 'b') + p('z') + empty, list('ol', 'b') + p('z') + list('ol', 'a') + empty],
    [`<h2>a</h2>${p('z')}${empty}`, `${p('z')}<h2>a</h2>${empty}`],
  ]
  for (const [html, then] of cases) {
    // Both distances below the bottom of "z" must lead to the same result, whether the pointer is
    // just under the line or further down.
    for (const distance of [3, 14]) {
      await word.call('setupText', html, 'html')
      const edges = ['a', 'z'].map((text) => page.getByText(text, { exact: true }).boundingBox())
      const [from, to] = await Promise.all(edges)
      await page.mouse.click(from!.x + 4, from!.y + 9, { clickCount: 3 })
      await page.mouse.down()
      await page.mouse.move(to!.x + 4, to!.y + to!.height + distance, { steps: 5 })
      await page.mouse.up()
      expect.soft(await stored(word), `${distance} below z of ${html}`).toBe(then)
    }
  }
})

test('lines of code stay lines when they are moved, and so do those that code takes in', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const code = (...lines: string[]) => `<pre><code>${lines.join('\n')}</code></pre>`
  // A whole code block moves as a block, above a list if need be. A line from the middle of one
  // leaves an empty line and joins the paragraph as plain text, giving "oneb", while a paragraph
  // pasted into code becomes a line of it.
  const cases: [html: string, line: string, place: string, then: string][] = [
    [code('one') + p('a') + p('b'), 'one', 'b', p('a') + code('one') + p('b')],
    [code('two', 'one', 'ten') + p('b'), 'one', 'b', code('two', '', 'ten') + p('oneb')],
    [code('one') + list('ul', 'b'), 'one', 'b', code('one') + list('ul', 'b')],
    [p('a') + p('b') + code('one', 'two'), 'a', 'two', p('b') + code('one', 'a', 'two')],
  ]
  for (const [html, line, place, then] of cases) {
    await word.call('setupText', html, 'html')
    // Not exact, as the element's text contains all lines of the code. The click lands in the
    // middle of the element, which is why "one" is the second of three lines.
    await page.getByText(line).first().click({ clickCount: 3 })
    await page.keyboard.press('ControlOrMeta+x')
    await select(word, place)
    for (const key of ['ArrowLeft', 'ControlOrMeta+v']) await page.keyboard.press(key)
    expect.soft(await stored(word), html).toBe(then)
  }

  await word.call('setupText', code('one', 'two', 'done', 'three'), 'html')
  // The newline belongs to the selection, so the line moves with its end and leaves no empty line
  // behind.
  await select(word, 'one\n')
  await drop(word)
  expect(await stored(word)).toBe(code('two', 'one', 'done', 'three'))

  // A line with an image can't become code, so it is expected as its own paragraph after the
  // block, although the caret stood before "one".
  const photo = p('a <img src="/a.png"> b')
  await word.call('setupText', photo + code('one'), 'html')
  await select(word, ' b')
  for (const key of ['End', 'Shift+Home', 'ControlOrMeta+c']) await page.keyboard.press(key)
  await select(word, 'one')
  for (const key of ['ArrowLeft', 'ControlOrMeta+v']) await page.keyboard.press(key)
  expect(await stored(word)).toBe(photo + code('one') + photo)
})

test('code stays code when the line above it is deleted', async ({ openWord, page }) => {
  const word = await openWord()
  const code = '<pre><code>one\ntwo</code></pre>'
  for (const [lines, rest] of [
    [`<blockquote>${p('a')}${p('b')}</blockquote>`, `<blockquote>${p('a')}</blockquote>`],
    [list('ul', 'a', 'b'), list('ul', 'a')],
  ] as const) {
    await word.call('setupText', lines + code, 'html')
    await select(word, 'b')
    for (const key of ['Home', 'Shift+ArrowDown', 'Delete']) await page.keyboard.press(key)
    // The letter of code above which the line began is selected, too.
    const saved = await stored(word)
    // Puts back the "o" if the deletion took it, and changes nothing if "one" is still whole.
    expect.soft(saved.replace('>ne', '>one')).toBe(rest + code)
    await word.call('history', 'undo')
    expect.soft(await stored(word)).toBe(lines + code)
  }
})

test('sub-items stay below no empty item when the lines above them are deleted', async ({
  openWord,
  page,
}) => {
  const word = await openWord()
  const inner = list('ul', 'c', 'd')
  // Orphaned sub-items go under the item before them if there is one, or else move up in place of
  // the deleted item. An outer list left with nothing disappears, so the inner bullets replace the
  // numbered list.
  const cases: [html: string, then: string][] = [
    [list('ul', `a${inner}`, 'e'), list('ul', 'c', 'd', 'e')],
    [list('ol', `a${inner}`), inner],
    [list('ol', 'b', `a${inner}`, 'e'), list('ol', `b${inner}`, 'e')],
    [list('ul', `b${list('ul', 'a')}`, `a${inner}`), list('ul', `b${inner}`)],
    [p('a') + list('ul', `a${inner}`), inner],
  ]
  for (const [html, then] of cases) {
    await word.call('setupText', html, 'html')
    await page.locator('.text2').evaluate((surface) => {
      const { editor } = surface as TiptapEditorHTMLElement
      const places: Record<string, number> = {}
      editor!.state.doc.descendants(({ text }, position) => {
        // Keeps the first place of a repeated text, so with two "a" lines the selection starts at
        // the earlier one and covers both.
        if (text) places[text] ??= position
      })
      editor!.commands.setTextSelection({ from: places.a!, to: places.c! })
    })
    await page.keyboard.press('Delete')
    expect.soft(await stored(word), html).toBe(then)
    await word.call('history', 'undo')
    expect.soft(await stored(word), html).toBe(html)
  }

  await word.call('setupText', list('ul', 'b', `a${list('ul', 'c')}`), 'html')
  await caretAfter(word, 'c')
  // This time "c" is selected along with its parent, so no sub-item survives, and the emptied item
  // remains to take the typed "d".
  for (const key of ['Shift+ArrowUp', 'Shift+Home', 'Delete', 'd']) await page.keyboard.press(key)
  expect(await stored(word)).toBe(list('ul', 'b', 'd'))
})
