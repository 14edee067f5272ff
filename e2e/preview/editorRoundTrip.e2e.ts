import { convert as saveHtml } from '@ziduruve/formats/html/editorHtmlToHtml'
import { convert as saveMarkdown } from '@ziduruve/formats/markdown/editorHtmlToMarkdown'
import { RandomDocument } from '@ziduruve/formats/randomDocument'
import { expect, pasteHtml, stored, test } from '../frames/wordPage'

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
      const first = await reopenAndSave(
        (await save(html.replace(/(<p dir="auto"><\/p>)+$/, ''))).value,
      )
      // Markdown may spell a letter beside a marker as a character reference.
      const spelt = first.replaceAll('&#x77;', 'w').replaceAll('&#x7A;', 'z')
      const lost = words.filter((word) => !spelt.includes(word))
      expect.soft(lost, `seed ${seed}`).toEqual([])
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
