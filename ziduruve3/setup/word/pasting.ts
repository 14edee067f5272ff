/*
 * Prepares HTML on its way to and from the clipboard. A copy is marked with the format of its
 * document, and on pasting that mark decides whether the HTML stays as it is, is adapted from the
 * other format, or is repaired as foreign. A further plugin gives pasted words their outer blanks
 * back; its two hooks share the copied text, which the first reads from the HTML and the second
 * compares with the parsed slice.
 */
import { OWN_SLICE } from '@shared/html/ownSlice'
import { Extension } from '@tiptap/core'
import { Fragment, type Schema, Slice } from '@tiptap/pm/model'
import { Plugin, type Selection } from '@tiptap/pm/state'
import type { Schema as Format } from '../../formats/html/htmlToEditorHtml'
import type { Paint } from '../../formats/html/repair/pastedColors'
import { adaptSlice, repairPastedHtml } from '../../formats/html/repair/repairHtml'
import { keepBlanks } from '../../formats/keepBlanks'
import { ClipboardSerializer } from '../shared/copiedSources'
import { formatOf } from './source'

/** Painting is slow, and a browser gives each element that it copies a colour. */
function rememberingPaint(): Paint {
  // Lasts for one repair, as `repairPaste` asks for a new painter each time.
  const known = new Map<string, number[]>()
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  return (color) => {
    let channels = known.get(color)
    if (!channels) {
      // Clears the pixel, too: a translucent colour would otherwise blend with the one painted
      // before it.
      context.reset()
      context.fillStyle = 'transparent'
      // A canvas ignores a colour that it cannot read, and the fill then stays transparent instead
      // of repeating an earlier one.
      context.fillStyle = color
      context.fillRect(0, 0, 1, 1)
      channels = [...context.getImageData(0, 0, 1, 1).data]
      known.set(color, channels)
    }
    return channels
  }
}

export const repairPaste = (html: string, schema: Format, isBeforeWords = false) =>
  repairPastedHtml(html, schema, rememberingPaint(), isBeforeWords)

/** Elsewhere, the end of a copied line would tear a sentence in two or leave an empty line. */
function isBeforeWords({ $from, $to }: Selection): boolean {
  const isAtStart = $from.parentOffset === 0 && $to.parentOffset === 0
  return isAtStart && $to.parent.isTextblock && $to.parent.childCount > 0
}

const LINES = 'blockquote, div, h1, h2, h3, h4, h5, h6, li, p, pre, td, th'

/** The parser drops the blanks around copied words, which would run into those beside them. */
export function keepingOuterBlanks(schema: Schema): Plugin {
  let copied = ''
  return new Plugin({
    props: {
      transformPastedHTML(html) {
        const template = document.createElement('template')
        // What a ProseMirror editor has copied bears this attribute, and is left out here. The
        // content of a template is inert, so scripts do not run and pictures are not loaded by
        // looking into it.
        template.innerHTML = html.includes('data-pm-slice') ? '' : html
        const { content } = template
        copied = content.querySelector(LINES) ? '' : content.textContent
        return html
      },
      transformPasted(slice) {
        const words = copied
        // Used up by one paste: plain text does not pass through the hook above, and would
        // otherwise get the blanks of an earlier paste.
        copied = ''
        const { firstChild, lastChild } = slice.content
        if (!firstChild?.isText || !lastChild?.isText || !words.trim()) return slice
        const blank = Fragment.from(schema.text(' '))
        let { content } = slice
        // Where " word" was copied and the slice begins with "word", one blank is put in front; a
        // slice that still has its own gets no second one.
        if (/^[ \xa0]/.test(words) && !/^\s/.test(firstChild.text!)) content = blank.append(content)
        // Line feeds at the very end are passed over, so "word \n" counts as ending in a blank.
        if (/[ \xa0][\r\n]*$/.test(words) && !/\s$/.test(lastChild.text!))
          content = content.append(blank)
        return new Slice(content, slice.openStart, slice.openEnd)
      },
    },
  })
}

export const pasting = Extension.create({
  name: 'pasting',

  transformPastedHTML(html) {
    const { schema, state } = this.editor
    const format = formatOf(schema)
    // Only the same format may skip the changes below, so this check must come before the one for
    // the bare attribute.
    if (html.includes(`${OWN_SLICE}="${format}"`)) return html
    if (html.includes(OWN_SLICE)) return adaptSlice(html, format)
    return repairPaste(html, format, isBeforeWords(state.selection))
  },

  addProseMirrorPlugins() {
    const { schema } = this.editor
    const clipboardSerializer = new ClipboardSerializer(schema, (copy) => {
      keepBlanks(copy)
      // A slice may begin in half a list, which looks like one to repair.
      copy.firstElementChild?.setAttribute(OWN_SLICE, formatOf(schema))
    })
    return [new Plugin({ props: { clipboardSerializer } }), keepingOuterBlanks(schema)]
  },
})
