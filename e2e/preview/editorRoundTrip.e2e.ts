/*
 * Checks that text survives the way through the editor, by opening, editing, pasting and copying
 * it and comparing what is stored afterwards. Random documents with numbered words show whether a
 * word is lost, and fixed ones show whether the markup stays exactly the same. The view and the
 * editor are opened in turn, so what was copied from one can be pasted into the other.
 */
import { convert as saveHtml } from '@ziduruve/formats/html/editorHtmlToHtml'
import { convert as saveMarkdown } from '@ziduruve/formats/markdown/editorHtmlToMarkdown'
import { RandomDocument } from '@ziduruve/formats/randomDocument'
import type { PreviewFrameCommands } from '@shared/frames/preview'
import { expect, p, pasteHtml, stored, test } from '../frames/wordPage'

const formats = [
  ['html', saveHtml],
  ['md', saveMarkdown],
] as const

for (const [format, save] of formats) {
  test(`the editor loses no word of ${format} and saves it again unchanged`, async ({
    openWord,
  }) => {
    const editor = await openWord('', format)
    const reopenAndSave = async (text: string) => {
      await editor.call('setupText', text, format)
      return stored(editor, format)
    }
    for (let seed = 1; seed <= 40; seed++) {
      const { html, words } = new RandomDocument(seed, format)
      // The random markup is brought into the format first and then goes through the editor, so
      // first is already the editor's own output.
      const first = await reopenAndSave(
        (await save(html.replace(/(<p dir="auto"><\/p>)+$/, ''))).value,
      )
      // Markdown may spell a letter beside a marker as a character reference.
      const spelt = first.replaceAll('&#x77;', 'w').replaceAll('&#x7A;', 'z')
      const lost = words.filter((word) => !spelt.includes(word))
      // Soft expectations let the other seeds run on, and the seed in the message tells which
      // document to build again.
      expect.soft(lost, `seed ${seed}`).toEqual([])
      // Compares two outputs of the editor, not its output with the random source, so a one-time
      // tidying is allowed but a change with each save is not.
      expect.soft(await reopenAndSave(first), `seed ${seed}`).toBe(first)
    }
  })
}

test('no word of markup from elsewhere is lost by an edit or a paste', async ({
  openWord,
  page,
}) => {
  const editor = await openWord()
  for (let seed = 1; seed <= 60; seed++) {
    const { html, words } = new RandomDocument(seed, 'foreign')
    // Gives the words in their order and with repeats, so a swapped or doubled word fails too. The
    // '!' typed below fits no such word and does not disturb the list.
    const wordsOf = (text: string) => text.match(/w\d+z/g) ?? []

    await editor.call('setupText', html, 'html')
    await editor.call('requestFocusAt', 'end')
    await page.keyboard.type('!')
    const edited = await stored(editor)
    expect.soft(wordsOf(edited), `seed ${seed}, edited`).toEqual(words)
    await editor.call('setupText', edited, 'html')
    expect.soft(await stored(editor), `seed ${seed}, saved again`).toBe(edited)

    await editor.call('setupText', '', 'html')
    await pasteHtml(editor, html)
    expect.soft(wordsOf(await stored(editor)), `seed ${seed}, pasted`).toEqual(words)
  }
})

test('what is copied from the view is pasted as it was, and is the same plain text as from the editor', async ({
  openFrame,
  openWord,
  page,
}) => {
  // This is written just as the editor stores it, since the pasted result is compared with it
  // character by character.
  const text = [
    p('\u{a0} one <strong>two</strong>'),
    '<ul><li>three<ol start="4"><li>four</li><li>five</li></ol></li></ul>',
    '<ul class="task"><li data-checked="true">six<ul class="task"><li>part</li></ul></li><li>seven</li></ul>',
    '<table><tbody><tr><td colspan="1" rowspan="1"><p>a</p></td><td colspan="1" rowspan="1"><p>b</p></td></tr></tbody></table>',
    '<pre meta="renderAs=mermaid"><code class="language-mermaid">flowchart LR\n  A</code></pre>',
    p('') + p('eight<br>nine'),
  ].join('')
  const copy = () =>
    page.evaluate(() => {
      // The event carries its own DataTransfer, which the page's copy handler fills, so the
      // clipboard of the system is not touched.
      const clipboardData = new DataTransfer()
      const surface = document.querySelector('.text2') ?? document.body
      surface.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }))
      return {
        html: clipboardData.getData('text/html'),
        plain: clipboardData.getData('text/plain'),
      }
    })
  const view = await openFrame<PreviewFrameCommands>('preview/index.html')
  await view.call('setupText', text, 'html')
  await expect(page.locator('iframe.embed')).toBeVisible()
  await page.keyboard.press('ControlOrMeta+a')
  const viewed = await copy()
  await page.getByText('four').click({ clickCount: 3 })
  const line = await copy()
  expect(line.plain).toBe('four')
  // The click at the left edge sets the start, the one with Shift extends to the next task, and
  // Shift+End takes in its words.
  await page.getByText('part').click({ position: { x: 0, y: 5 } })
  await page.getByText('seven').click({ modifiers: ['Shift'], position: { x: 0, y: 5 } })
  await page.keyboard.press('Shift+End')
  const tasks = await copy()
  expect(tasks.plain).toBe('    [ ] part\n[ ] seven')
  // Other programs know a task by its box.
  expect(tasks.html).toContain('type="checkbox"')
  const sound = '<audio src="https://a.example/b" controls=""></audio>'
  await view.call('setupText', p(`ten${sound}`), 'html')
  await page.keyboard.press('ControlOrMeta+a')
  expect(await copy()).toMatchObject({ html: expect.stringContaining(sound), plain: 'ten' })

  const editor = await openWord()
  await pasteHtml(editor, viewed.html)
  expect(await stored(editor)).toBe(text)
  await page.keyboard.press('ControlOrMeta+a')
  expect((await copy()).plain).toBe(viewed.plain)
  expect(viewed.plain).toContain('  one two\n- three\n  4. four\n')

  await editor.call('setupText', p('end'), 'html')
  await editor.call('requestFocusAt', 'start')
  await pasteHtml(editor, line.html)
  // The plain text was just 'four', but the HTML carries the list and its number, so the paste
  // starts at 4.
  expect(await stored(editor)).toBe(`<ol start="4"><li>four</li></ol>${p('end')}`)
})

test('a diagram that was clicked in the view is copied, and so is a word of it', async ({
  openFrame,
  openWord,
  page,
}) => {
  const diagram =
    '<pre meta="renderAs=mermaid"><code class="language-mermaid">flowchart LR\n  A[word] --> B</code></pre>'
  // One click takes the whole diagram, also after selecting all, while a double click takes the
  // word under it. The real keys go through the system's clipboard here.
  const cases: [clicks: number, keys: string[], then: string][] = [
    [1, ['ControlOrMeta+c'], diagram],
    [1, ['ControlOrMeta+a', 'ControlOrMeta+c'], diagram],
    [2, ['ControlOrMeta+c'], p('word')],
  ]
  for (const [clickCount, keys, then] of cases) {
    const view = await openFrame<PreviewFrameCommands>('preview/index.html')
    await view.call('setupText', diagram, 'html')
    await page.frameLocator('iframe.embed').getByText('word').click({ clickCount })
    for (const key of keys) await page.keyboard.press(key)
    const editor = await openWord()
    await page.keyboard.press('ControlOrMeta+v')
    expect.soft(await stored(editor)).toBe(then)
  }
})
