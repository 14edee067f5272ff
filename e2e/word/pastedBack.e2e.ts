/*
 * Selects from the word `first` to the word `last` across lists, tables, quotations and footnotes,
 * and takes the selection through the real clipboard. Each document is loaded once and goes
 * through four pastes, so every round needs the one before to have restored the text. The last
 * test pastes foreign markup after a cut instead.
 */
import { expect, p, pasteHtml, stored, test } from '../frames/wordPage'

const table = '<table><tbody><tr><td><p>cell</p></td><td><p>other</p></td></tr></tbody></table>'

const DOCUMENTS = [
  ['html', '<ul><li>first</li></ul><ul class="task"><li data-checked="true">last</li></ul>'],
  ['html', `${p('first')}<ul><li>over<ul><li>last</li></ul></li></ul>`],
  ['html', `<h2>first</h2>${p('between')}<blockquote>${p('last')}</blockquote><h3>end</h3>`],
  ['html', `${table.replace('cell', 'first')}${p('last')}`],
  ['md', '# first\n\n1. one\n\n[^1]: last\n[^2]: end'],
] as const

test('what is cut and pasted back at once, or copied over itself, is what it was', async ({
  openWord,
  page,
}) => {
  for (const [format, text] of DOCUMENTS) {
    const word = await openWord(text, format)
    const before = await stored(word, format)
    // Within the words, and at their end.
    for (const place of [{ position: { x: 12, y: 8 } }, {}]) {
      await page.getByText('first', { exact: true }).click(place)
      await page.getByText('last', { exact: true }).click({ ...place, modifiers: ['Shift'] })
      await page.keyboard.press('ControlOrMeta+x')
      // Shows that the cut took something out; otherwise the comparison after the paste would
      // prove nothing.
      expect.soft(await stored(word, format), text).not.toBe(before)
      await page.keyboard.press('ControlOrMeta+v')
      expect.soft(await stored(word, format), text).toBe(before)

      await page.getByText('first', { exact: true }).click(place)
      await page.getByText('last', { exact: true }).click({ ...place, modifiers: ['Shift'] })
      await page.keyboard.press('ControlOrMeta+c')
      await page.keyboard.press('ControlOrMeta+v')
      expect.soft(await stored(word, format), `${text} over itself`).toBe(before)
    }
  }
})

test('what was copied elsewhere after a cut is pasted in its place', async ({ openWord, page }) => {
  const word = await openWord(p('one two'))
  await page.keyboard.press('ControlOrMeta+Shift+ArrowLeft')
  await page.keyboard.press('ControlOrMeta+x')
  await pasteHtml(word, '<b>three</b>')
  expect(await stored(word)).toBe(p('one <strong>three</strong>'))
})
