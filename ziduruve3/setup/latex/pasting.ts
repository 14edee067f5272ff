import { Extension } from '@tiptap/core'
import { repairPaste } from '../word/pasting'

/** The lists, formulas and lines of other programs. Slices that an editor copied fit as they are. */
export const pasting = Extension.create({
  name: 'pasting',
  transformPastedHTML: (html) => (html.includes('data-pm-slice') ? html : repairPaste(html, 'md')),
})
