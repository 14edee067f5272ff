import { Extension } from '@tiptap/core'
import { DOMParser, DOMSerializer } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { adaptSliceToLatex } from '../../formats/html/repair/repairHtml'
import { repairPaste, writersWithSources } from '../word/pasting'

/** Slices that an editor copied need only the nodes of LaTeX, and pages a repair before. */
export const pasting = Extension.create({
  name: 'pasting',
  transformPastedHTML: (html) =>
    adaptSliceToLatex(html.includes('data-pm-slice') ? html : repairPaste(html, 'md')),

  addProseMirrorPlugins() {
    const { schema } = this.editor
    // Only those of LaTeX documents say that they are sections. In an item, a heading is a line.
    const headings = [1, 2, 3].map((level) => ({
      tag: `h${level}:not(li *)`,
      node: 'section',
      attrs: { level },
    }))
    const { rules } = DOMParser.fromSchema(schema)
    const clipboardParser = new DOMParser(schema, [...rules, ...headings])
    const marks = DOMSerializer.marksFromSchema(schema)
    const clipboardSerializer = new DOMSerializer(writersWithSources(schema), marks)
    return [new Plugin({ props: { clipboardParser, clipboardSerializer } })]
  },
})
