/*
 * Drives the formula frame by host commands, typing and snippet buttons, then checks the rendered
 * view and the messages sent back.
 */
import { expect, test } from '../frames/fixture'

test('the view follows the source, through a broken formula', async ({ openFrame, page }) => {
  const frame = await openFrame('math/index.html')
  const view = page.locator('#formula')
  await frame.call('setupText', 'ignored', 'latex')
  await frame.call('setupText', '\\sqrt{x', 'tex')
  // Two texts were sent but one is acknowledged: the `latex` call leaves no trace.
  expect(await frame.sent('textHandled')).toHaveLength(1)
  await expect(view.locator('.katex-error')).toHaveText('\\sqrt{x')

  await page.keyboard.type('}')
  await expect(view.locator('.sqrt')).toBeVisible()
  // Steps back inside the closing brace, so the snippet and the `y` land under the root.
  await page.keyboard.press('ArrowLeft')
  await page.getByRole('button', { name: '\\frac{a}{b}', exact: true }).click()
  await page.keyboard.type('y')
  await frame.call('content', 'close', 'html')
  await frame.call('content', 'close', 'tex')
  expect(await frame.sent('content')).toEqual([
    { postAction: 'close', data: '\\sqrt{x\\frac{a}{b} y}' },
  ])

  await frame.call('setupText', '\\unknown', 'tex')
  // The sign is generated content of `::before`, which text matchers don't see, hence the computed
  // style.
  await expect
    .poll(() => view.locator('.katex').evaluate((it) => getComputedStyle(it, '::before').content))
    .toContain('⚠')
})

test('every snippet is typeset, and a new base size counts', async ({ openFrame, page }) => {
  const frame = await openFrame('math/index.html')
  await expect(page.locator('#palette button .katex')).toHaveCount(203)
  await expect(page.locator('#palette [mathcolor]')).toHaveCount(0)

  await frame.call('configureEditorText', 16, 'xl')
  // At `xl` the size is 1.16 times the base: 16 gives 18.56, and 20 gives 23.2.
  await expect(page.locator('.cm-content')).toHaveCSS('font-size', '18.56px')
  await frame.call('configureEditorText', 20, 'xl')
  await expect(page.locator('.cm-content')).toHaveCSS('font-size', '23.2px')
})
