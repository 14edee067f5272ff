import { expect, focusAt, stored, test } from '../frames/wordPage'
import { linesOnPage, RandomWriter } from './randomWriter'

const STEPS = 20

for (let seed = 1; seed <= 6; seed++) {
  test(`what is typed, dragged and pasted at random stays, seed ${seed}`, async ({
    openWord,
    page,
  }) => {
    await page.setViewportSize({ width: 1000, height: 700 })
    const writer = new RandomWriter(seed, page)
    const word = await openWord(writer.start)
    await word.call('configureScrollMode', 'padding')
    await focusAt(word, 'start')

    for (let step = 1; step <= STEPS; step++) {
      const said = `step ${step}: ${await writer.step()}`
      const lines = await linesOnPage(page)
      expect.soft(lines, said).toEqual(writer.lines)
      // One fault must not hide the next.
      writer.lines = lines
    }

    const saved = await stored(word)
    expect.soft(saved.match(/<(table|td|pre|blockquote)\b/g), 'torn in two').toHaveLength(5)
    await word.call('setupText', saved, 'html')
    expect.soft(await linesOnPage(page), 'after a save').toEqual(writer.lines)
    expect.soft(await stored(word), 'the second save').toBe(saved)
  })
}
