/*
 * Drives the word page in a real browser with host commands, keys and the mouse, and checks its
 * look, scrolling, caret and selection. All tests but the last open a document with `openWord`,
 * whose result takes commands through `call` and hands out sent messages through `sent`. What
 * settles after a moment is polled or awaited by a locator, while a scroll that must not happen
 * gets a fixed wait. Edits are checked in what `stored` returns.
 */
import type { Page } from '@playwright/test'
import { caretAfter, expect, p, stored, test } from '../frames/wordPage'

/**
 * Measured from the top of the viewport, so it changes when the page scrolls under a resting
 * caret. Without a selection there is no first range, and it throws.
 */
const caretTop = (page: Page) =>
  page.evaluate(() => getSelection()!.getRangeAt(0).getBoundingClientRect().top)

const LINES = Array.from({ length: 120 }, (_, index) => `<p>line ${index}.</p>`).join('')

test('the host sets the look', async ({ openWord, page }) => {
  const word = await openWord('<p>text <span style="color: #222">from white paper</span></p>')
  const [body, root, text] = [page.locator('body'), page.locator('html'), page.locator('.text2')]
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect(body).toHaveClass('night')
  const colored = page.getByText('from white paper')
  // The look is lifted to a lightness of 0.8 or more for the dark page, while the saved colour
  // below stays rgb(34, 34, 34), which is #222.
  await expect(colored).toHaveCSS('-webkit-text-fill-color', /^oklch\(0\.[89]/)
  expect(await stored(word)).toContain('style="color: rgb(34, 34, 34);"')

  // The browser still asks for dark, so `day` below shows that the host's choice goes before the
  // system's.
  await word.call('configureEditorLook', '#ff0080', 'light', true, true, true)
  await word.call('configureEditorText', 'Georgia', 20, 'l', 2, 128, true)
  await word.call('injectCssRules', '.text2 { letter-spacing: 3px }')
  await expect(body).toHaveClass('day')
  await expect(root).toHaveCSS('--accent-color-transparent', 'rgba(255, 0, 128, 0.4)')
  await expect(root).toHaveCSS('--max-char-for-width', '128ch')
  await expect(text).toContainClass('markdown vision')
  await expect(text).toHaveCSS('line-height', '45px')
  await expect(text).toHaveCSS('letter-spacing', '3px')
  await expect(text).toHaveCSS('font-variant-ligatures', 'normal')
  await expect(text).toHaveAttribute('spellcheck', 'true')
  await expect(page.locator('#bottom')).toBeVisible()

  // The attribute was true for the short text; 50,000 letters turn it off without a new call for
  // the look.
  await word.call('setupText', 'x'.repeat(50_000), 'html')
  await expect(text).toHaveAttribute('spellcheck', 'false')
})

test('only words of thousands of letters lose their kerning, which would take minutes', async ({
  openWord,
  page,
}) => {
  const word = await openWord(`<p>Short</p><p>${'www.'.repeat(25_000)}</p>`)
  await expect(page.getByText('Short')).toHaveCSS('font-kerning', 'auto')
  await expect(page.getByText('www.')).toHaveCSS('font-kerning', 'none')
  await page.keyboard.type('a')
  expect(await stored(word)).toContain('www.a')
})

test('only words that go on for pages break anywhere, as finding their parts would take seconds', async ({
  openWord,
  page,
}) => {
  // The first paragraph has 4,200 letters without a blank and the second 8,000, so the limit must
  // lie between them.
  await openWord(`<p>${'สวัสดี'.repeat(700)}</p><p>${'ครับ'.repeat(2000)}</p>`)
  await expect(page.getByText('สวัสดี')).not.toHaveCSS('line-break', 'anywhere')
  await expect(page.getByText('ครับ')).toHaveCSS('line-break', 'anywhere')
})

test('a cell of thousands of line breaks is told its direction, which would take seconds to find', async ({
  openWord,
  page,
}) => {
  const cell = `<td colspan="1" rowspan="1"><p>${'<br>'.repeat(5000)}שלום</p></td>`
  const text = `${p('Short')}<table><tbody><tr>${cell}</tr></tbody></table>`
  const word = await openWord(text)
  await expect(page.getByText('Short')).toHaveAttribute('dir', 'auto')
  await expect(page.getByText('שלום')).toHaveAttribute('dir', 'rtl')
  expect((await stored(word)).includes(cell)).toBe(true)
  // `Short` and its paragraph fill positions 0 to 7, and table, row, cell and paragraph open with
  // one each. The cell's content thus begins at 11, and 15 lies among its breaks, before the
  // Hebrew. The typed Latin letter comes first and turns the direction.
  await word.call('requestFocusAt', 15)
  await page.keyboard.type('a')
  await expect(page.getByText('שלום')).toHaveAttribute('dir', 'ltr')
})

test('the words of a long thread of quotations do not fade', async ({ openWord, page }) => {
  await openWord('<blockquote><p>a</p><blockquote><p>b</p></blockquote></blockquote>')
  const colors = await page
    .locator('blockquote')
    .evaluateAll((quotations) => quotations.map((quotation) => getComputedStyle(quotation).color))
  expect(colors[1]).toBe(colors[0])
})

test('the placeholder shows while the document is empty', async ({ openWord, page }) => {
  const word = await openWord()
  await word.call('configurePlaceholder', 'button', 'Write, or pick a [templates|Template].')
  await page.getByRole('button', { name: 'Template' }).click()
  expect(await word.sent('open')).toEqual([{ what: 'placeholder', val: 'templates' }])

  await page.getByText('Write, or pick').click({ force: true })
  await expect(page.locator('.text2')).toBeFocused()
  await page.keyboard.type('a')
  await expect(page.locator('#placeholder')).toHaveCount(0)
  await page.keyboard.press('Backspace')
  await expect(page.locator('#placeholder')).toBeVisible()
})

test('the scroll modes keep the caret in its place', async ({ openWord, page }) => {
  await page.setViewportSize({ width: 1000, height: 800 })
  const word = await openWord(LINES)
  await word.call('configureScrollMode', 'padding')
  // A precision of -1 allows a difference of less than 5 pixels: the caret must rest between 639
  // and 649.
  await expect.poll(() => caretTop(page)).toBeCloseTo(800 - 156, -1)

  await word.call('configureScrollMode', 'typewriter')
  await expect.poll(() => caretTop(page)).toBeCloseTo(400, -1)
  await caretAfter(word, 'line 60')
  await expect.poll(() => caretTop(page)).toBeCloseTo(400, -1)
})

test('the page stays still under a mouse, and where it was scrolled to', async ({
  openWord,
  page,
}) => {
  const word = await openWord(LINES)
  await word.call('configureScrollMode', 'padding')
  const scrolled = () => page.locator('.scroller').evaluate((scroller) => scroller.scrollTop)
  await page.keyboard.type('a')
  const end = await scrolled()
  await page.mouse.wheel(0, -900)
  // Longer than the page follows a key.
  await page.waitForTimeout(1000)
  const before = await scrolled()
  expect(before).toBeLessThan(end - 800)

  const { height } = page.viewportSize()!
  // This lies lower than the 156 pixels that the scroll mode keeps free under the caret, so a key
  // here would scroll the page. The click must not, which the typed letter then shows by contrast.
  await page.mouse.click(640, height - 20)
  await page.waitForTimeout(1000)
  expect(await scrolled()).toBe(before)
  await page.keyboard.type('b')
  await expect.poll(() => caretTop(page)).toBeCloseTo(height - 156, -1)
})

test('a selection is dragged into the margin, and past the edge of the page', async ({
  openWord,
  page,
}) => {
  const word = await openWord(`<p>one</p><p>two</p>${LINES}`)
  await word.call('requestFocusAt', 'start')
  const [one, two] = [
    page.getByText('one', { exact: true }),
    page.getByText('two', { exact: true }),
  ]
  const start = (await one.boundingBox())!
  const { y } = (await two.boundingBox())!
  const selected = () => word.call('getSelectedText')

  // Leaves the button down, so that the selection can be read while the drag lasts. The caller has
  // to release it.
  const dragTo = async (x: number, y: number) => {
    await page.mouse.move(start.x + 1, start.y + 5)
    await page.mouse.down()
    await page.mouse.move(x, y, { steps: 5 })
  }

  await dragTo(1270, y + 5)
  await expect.poll(selected).toBe('one\ntwo')
  await page.mouse.up()
  expect(await selected()).toBe('one\ntwo')

  // Drops the selection, as pressing on selected words would drag the words themselves.
  await page.keyboard.press('ArrowLeft')
  await dragTo(start.x, page.viewportSize()!.height + 20)
  // The mouse rests.
  await expect.poll(selected).toContain('line 60')
  await page.mouse.up()
})

test('a selection may begin beside the text', async ({ openWord, page }) => {
  const word = await openWord('<p>one</p><p>two</p><p>three</p>')
  const [one, two] = await Promise.all(
    ['one', 'two'].map(async (line) => (await page.getByText(line).boundingBox())!),
  )
  // From the left margin to the right one, the same backwards, and from under the last line up to
  // the start of `two`, which takes in all of `three`.
  const drags: [from: [number, number], to: [number, number], selected: string][] = [
    [[5, one!.y + 9], [1270, two!.y + 9], 'one\ntwo'],
    [[1270, two!.y + 9], [5, one!.y + 9], 'one\ntwo'],
    [[600, 600], [two!.x + 1, two!.y + 9], 'two\nthree'],
  ]
  for (const [from, to, selected] of drags) {
    await page.mouse.move(...from)
    await page.mouse.down()
    await page.mouse.move(...to, { steps: 5 })
    await expect.poll(() => word.call('getSelectedText')).toBe(selected)
    await page.mouse.up()
    expect(await word.call('getSelectedText')).toBe(selected)
  }
})

test('a click beside the text puts the caret on that line', async ({ openWord, page }) => {
  const word = await openWord('<p>one</p><p>two</p>')
  const line = (await page.getByText('one').boundingBox())!
  const middle = line.y + line.height / 2
  for (const [x, y, key] of [
    [5, middle, 'a'],
    [1270, middle, 'b'],
    [900, 600, 'c'],
  ] as const) {
    await page.mouse.click(x, y)
    await expect(page.locator('.text2')).toBeFocused()
    await page.keyboard.type(key)
  }
  // The clicks fell left of `one`, right of it, and far below the last line, where the caret goes
  // to the end of `two`.
  expect(await stored(word)).toBe(p('aoneb') + p('twoc'))
})

test('the keys lead back to the very top', async ({ openWord, page }) => {
  await openWord(LINES)
  const scrolled = () => page.locator('.scroller').evaluate((scroller) => scroller.scrollTop)
  // The page opens scrolled down to the caret. Without waiting for that, the 0 expected below
  // could be met before anything had moved.
  await expect.poll(scrolled).toBeGreaterThan(100)
  await page.keyboard.press('ControlOrMeta+Home')
  await expect.poll(scrolled).toBe(0)
})

test('the host scrolls to a heading', async ({ openWord, page }) => {
  const word = await openWord(`<h1>First</h1>${LINES}<h2>Second</h2>${LINES}`)
  // Headings count from 0, so 1 is `Second`, with 120 lines on either side to keep it out of view
  // until then.
  await word.call('scrollTo', 'outline', 1)
  await expect(page.getByText('Second')).toBeInViewport()
})

test('a wide table fades at the edge where it is cut', async ({ openWord, page }) => {
  await openWord(`<table><tr>${'<td>cell</td>'.repeat(30)}</tr></table>`)
  const wrapper = page.locator('.tableWrapper')
  await expect(wrapper).toContainClass('rightMask')
  await wrapper.evaluate((element) => element.scrollTo({ left: element.scrollWidth }))
  await expect(wrapper).toContainClass('leftMask')
})

test('the root page tells the version', async ({ page }) => {
  await page.goto('index.html')
  // The version is spelled out here and has to change with the one the page shows. The date is
  // matched in the form `Mon Jan 05 `.
  await expect(
    page.getByText(/^ZidurUve Version: 3\.1\.6 Built on: \w{3} \w{3} \d\d /),
  ).toBeVisible()
})
