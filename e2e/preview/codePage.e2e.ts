/*
 * Types into the code editor as a user would and checks what its content call hands back: the text
 * to save, or an error when the text is not sound for its type.
 */
import { expect, test } from '../frames/fixture'

test('edits a text with completion and hands it back only when it is sound', async ({
  openFrame,
  page,
}) => {
  const code = await openFrame('code/index.html')
  await code.call('setupText', 'title: A\n', 'yaml', '')
  await expect(page.locator('.cm-line span').first()).toHaveText('title')
  // There is nothing to undo yet: were the setup itself undone, 'title: A' would be missing from
  // the save.
  await page.keyboard.press('ControlOrMeta+z')
  await page.keyboard.type('documentClass: bea')
  await page.getByRole('option', { name: 'beamer' }).click()
  await code.call('content', 'save')
  expect(await code.last('content')).toEqual({
    postAction: 'save',
    data: 'title: A\ndocumentClass: beamer',
  })

  // A second colon in the value makes the line invalid YAML.
  await page.keyboard.type(': [')
  await code.call('content', 'save')
  expect(await code.last('content')).toEqual({ postAction: 'error', errMsg: '' })

  await code.call('setupText', '{a}', 'latex', 'command')
  await code.call('configureEditable', false)
  await page.keyboard.type('ignored')
  await code.call('content', 'save')
  expect(await code.last('content')).toEqual({ postAction: 'error', errMsg: 'Invalid command' })
})

test('the lines of a file end as they did', async ({ openFrame, page }) => {
  const code = await openFrame('code/index.html')
  const source = '\\begin{a}\r\n\tb  \r\n\r\n\\end{a}'
  await code.call('setupText', source, 'latex', 'environment')
  await page.keyboard.type('\n')
  // The typed break is saved as \r\n, like those of the source.
  await code.call('content', 'save')
  expect(await code.last('content')).toEqual({ postAction: 'save', data: `${source}\r\n` })
})
