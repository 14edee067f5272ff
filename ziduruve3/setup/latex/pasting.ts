import { Extension } from '@tiptap/core'
import { adaptSliceToLatex } from '../../formats/html/repair/repairHtml'
import { repairPaste } from '../word/pasting'

/** The lists, formulas and lines of other programs. Slices that an editor copied need only its own nodes. */
export const pasting = Extension.create({
  name: 'pasting',
  transformPastedHTML: (html) =>
    html.includes('data-pm-slice') ? adaptSliceToLatex(html) : repairPaste(html, 'md'),
})
