/*
 * Compares the lines on the page after every random step with those the writer expects. The result
 * then goes through undo and redo, through a draft set up again, and through two saves, and has to
 * come out the same. A seed repeats its choices, so a failure can be run again.
 */
import { expect, stored, test, type WordFrame } from '../frames/wordPage'
import { linesOnPage, RandomWriter } from './randomWriter'

const STEPS = 20

/** The text after each press of Undo, and then after each of Redo. */
async function undoneAndRedone(word: WordFrame): Promise<string[]> {
  const texts = [await word.call('draft')]
  for (const key of ['undo', 'redo'] as const) {
    for (let press = 0; press < 10; press++) {
      await word.call('history', key)
      texts.push(await word.call('draft'))
    }
  }
  return texts
}

for (let seed = 1; seed <= 6; seed++) {
  test(`what is typed, dragged and pasted at random stays, seed ${seed}`, async ({
    openWord,
    page,
  }) => {
    await page.setViewportSize({ width: 1000, height: 700 })
    const writer = new RandomWriter(seed, page)
    const word = await openWord(writer.start)
    await word.call('configureScrollMode', 'padding')
    await word.call('requestFocusAt', 'start')

    for (let step = 1; step <= STEPS; step++) {
      const said = `step ${step}: ${await writer.step()}`
      const lines = await linesOnPage(page)
      expect.soft(lines, said).toEqual(writer.lines)
      // One fault must not hide the next.
      writer.lines = lines
    }

    // With something to undo and something to redo.
    for (let press = 0; press < 5; press++) await word.call('history', 'undo')
    const [draft, history] = [await word.call('draft'), await word.call('editHistory')]
    const texts = await undoneAndRedone(word)
    // The history is handed over with the draft, as undo and redo must pass through the same texts
    // afterwards.
    await word.call('setupDraft', draft, history)
    expect.soft(await undoneAndRedone(word), 'after the lock').toEqual(texts)
    writer.lines = await linesOnPage(page)

    const saved = await stored(word)
    // The start holds one table, two cells, one code block and one quotation, five opening tags in
    // all. A sixth means that one was split.
    expect.soft(saved.match(/<(table|td|pre|blockquote)\b/g), 'torn in two').toHaveLength(5)
    await word.call('setupText', saved, 'html')
    expect.soft(await linesOnPage(page), 'after a save').toEqual(writer.lines)
    expect.soft(await stored(word), 'the second save').toBe(saved)
  })
}
