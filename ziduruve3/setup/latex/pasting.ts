import { Extension } from '@tiptap/core'
import { DOMParser } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { adaptSliceToLatex, LATEX_SLICE } from '../../formats/latex/pastedSlice'
import { SHOWN_TERM } from '../../formats/html/sources'
import { ClipboardSerializer } from '../shared/copiedSources'
import { keepingOuterBlanks, repairPaste } from '../word/pasting'
import { withCurledQuotes } from './typography'

/** Other programs know no items with a term of their own. */
function showTerms(copy: ParentNode): void {
  for (const line of copy.querySelectorAll('dl > li[attribute] > p:first-child')) {
    const [term, shown] = [document.createElement('strong'), document.createElement('span')]
    term.textContent = line.parentElement!.getAttribute('attribute')
    shown.setAttribute(SHOWN_TERM, '')
    shown.append(term, ' ')
    line.prepend(shown)
  }
}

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
    const terms = { tag: `[${SHOWN_TERM}]`, ignore: true }
    const clipboardParser = new DOMParser(schema, [terms, ...rules, ...headings])
    const clipboardSerializer = new ClipboardSerializer(schema, (copy) => {
      showTerms(copy)
      copy.firstElementChild?.setAttribute(LATEX_SLICE, '')
    })
    const transformPastedText = (text: string, _isPlain: boolean, { state }: EditorView) =>
      withCurledQuotes(text, state.selection.$from)
    const props = { clipboardParser, clipboardSerializer, transformPastedText }
    return [new Plugin({ props }), keepingOuterBlanks(schema)]
  },
})
