/*
 * Checks on seeded documents that saving, loading and saving again is stable, for stored HTML and
 * for Markdown. Each document is saved, loaded in edit mode, searched for its words and saved once
 * more. In between, the loaded HTML is brought to the form the editor would hand back, since the
 * loaders add ids and table wrappers.
 */
import { expect, test } from 'vitest'
import { convert as saveHtml } from './html/editorHtmlToHtml'
import { convert as loadHtml } from './html/htmlToEditorHtml'
import { convert as saveMarkdown } from './markdown/editorHtmlToMarkdown'
import { convert as loadMarkdown } from './markdown/markdownToEditorHtml'
import { RandomDocument } from './randomDocument'

const formats = [
  { schema: 'html', save: saveHtml, load: loadHtml },
  { schema: 'md', save: saveMarkdown, load: loadMarkdown },
] as const

/** What the editor does to a loaded document, as far as the converters can tell. */
function asEdited(html: string): string {
  const content = html
    .replace(/ id="\w+"/g, '')
    .replace(/<div class="tableWrapper">(.*?<\/table>)<\/div>/g, '$1')
  return withClosingParagraph(content)
}

function withClosingParagraph(html: string): string {
  return html.endsWith('</p>') ? html : `${html}<p dir="auto"></p>`
}

test.each(formats)(
  '$schema: no word is lost and a second save equals the first',
  async (format) => {
    for (let seed = 1; seed <= 1000; seed++) {
      const { html, words } = new RandomDocument(seed, format.schema)
      // Stored HTML sheds one empty paragraph at its end with each save, by design.
      const edited = withClosingParagraph(html.replace(/(<p dir="auto"><\/p>)+$/, ''))
      const first = (await format.save(edited)).value
      const loaded = (await format.load(first, 'edit')).value
      const lost = words.filter((word) => !loaded.includes(word))
      // Soft expectations let the remaining seeds run after a failure, and the message names the
      // seed to replay.
      expect.soft(lost, `seed ${seed}`).toEqual([])
      expect.soft((await format.save(asEdited(loaded))).value, `seed ${seed}`).toBe(first)
    }
  },
)
