/*
 * Checks where mixed Hebrew and Latin text ends up on the page, by measuring the rendered
 * characters. Each test opens a built page, hands it a text through `setupText`, waits until it is
 * shown and then compares positions. The same expectations run against the preview and an editor.
 */
import type { Locator } from '@playwright/test'
import { expect, test } from './fixture'

/**
 * Yields six texts, of which only the fourth, the inner item of the second nested list, is in the
 * foreign script.
 */
const blocks = (words: string, foreign: string) =>
  `<h1>${words}</h1><ul><li>${words}<ol><li>${words}</li></ol><ol><li>${foreign}</li></ol></li></ul>` +
  `<ul class="task"><li>${words}</li></ul><blockquote><p dir="auto">${words}</p></blockquote>`

/** On which half of the page each block's text and its marker, bar or box lie. */
const sidesOf = (texts: Locator) =>
  texts.evaluateAll((elements) =>
    elements.map((element) => {
      // Measures the text node, because a block's own box can span the whole width whichever side
      // its words are on.
      const range = document.createRange()
      range.selectNodeContents(document.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode()!)
      const isRight = range.getBoundingClientRect().left > innerWidth / 2
      const list = element.closest('ul, ol, blockquote')
      const isMarkedRight = list ? getComputedStyle(list).direction === 'rtl' : isRight
      // "torn" equals neither true nor false, so text and marker on different sides fail the
      // comparison. A heading has no list around it and is compared with itself.
      return isRight === isMarkedRight ? isRight : 'torn'
    }),
  )

for (const path of ['preview/index.html', 'word/index.html?formatType=html']) {
  test(`headings, lists and quotations of ${path} follow their own words`, async ({
    openFrame,
    page,
  }) => {
    const frame = await openFrame(path)
    await frame.call(
      'setupText',
      blocks('שלום עולם', 'Hello') + blocks('Hello', 'שלום עולם'),
      'html',
    )
    const texts = page.locator('h1, li > p, li:not(:has(p)), li > div, blockquote > p')
    // Two calls of six texts each. This also waits for the page, which `evaluateAll` does not.
    await expect(texts).toHaveCount(12)
    const hebrewFirst = [true, true, true, false, true, true]
    expect(await sidesOf(texts)).toEqual([...hebrewFirst, ...hebrewFirst.map((side) => !side)])
  })
}

for (const path of ['preview/index.html', 'screenplay/index.html?formatType=fountain']) {
  test(`the lines of a script in ${path} end on the left`, async ({ openFrame, page }) => {
    const line = 'שלום, INES.'
    const script = `${line}\n\n@דנה\n${line}\n\n# ${line}\n= ${line}\n\n/*\n${line}\n*/\n`
    await (await openFrame(path)).call('setupText', script, 'fountain')
    const lines = page.locator('.fountain').getByText(line)
    // Waits for the lines to appear; an empty list would pass the last expectation.
    await expect(lines.nth(1)).toBeVisible()
    const ends = await lines.evaluateAll((elements) =>
      elements.map((element) => {
        const text = document.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode()!
        // Takes the left edges of the first letter and the closing full stop, indexes 0 and 10 of
        // the 11 characters. Read from right to left, the full stop lies further left.
        const [first, last] = [0, text.textContent!.length - 1].map((index) => {
          const range = document.createRange()
          range.setStart(text, index)
          range.setEnd(text, index + 1)
          return range.getBoundingClientRect().left
        })
        return last! < first!
      }),
    )
    expect(ends).not.toContain(false)
  })
}
