import { Extension } from '@tiptap/core'
import { DOMSerializer, type Fragment } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { Schema as Format } from '../../formats/html/htmlToEditorHtml'
import type { Paint } from '../../formats/html/repair/pastedColors'
import { repairPastedHtml } from '../../formats/html/repair/repairHtml'
import { formatOf } from './source'

const OWN_SLICE = 'data-own-slice'

/** Marks what is copied here: a slice may begin in half a list, which looks like one to repair. */
class ClipboardSerializer extends DOMSerializer {
  override serializeFragment(
    fragment: Fragment,
    options?: { document?: Document },
    target?: HTMLElement | DocumentFragment,
  ): HTMLElement | DocumentFragment {
    const content = super.serializeFragment(fragment, options, target)
    if (!target) content.firstElementChild?.setAttribute(OWN_SLICE, '')
    return content
  }
}

/** Painting is slow, and a browser gives each element that it copies a colour. */
function rememberingPaint(): Paint {
  const known = new Map<string, number[]>()
  const context = new OffscreenCanvas(1, 1).getContext('2d')!
  return (color) => {
    let channels = known.get(color)
    if (!channels) {
      context.reset()
      context.fillStyle = 'transparent'
      context.fillStyle = color
      context.fillRect(0, 0, 1, 1)
      channels = [...context.getImageData(0, 0, 1, 1).data]
      known.set(color, channels)
    }
    return channels
  }
}

export const repairPaste = (html: string, schema: Format) =>
  repairPastedHtml(html, schema, rememberingPaint())

export const pasting = Extension.create({
  name: 'pasting',

  transformPastedHTML(html) {
    return html.includes(OWN_SLICE) ? html : repairPaste(html, formatOf(this.editor.schema))
  },

  addProseMirrorPlugins() {
    const { schema } = this.editor
    const clipboardSerializer = new ClipboardSerializer(
      DOMSerializer.nodesFromSchema(schema),
      DOMSerializer.marksFromSchema(schema),
    )
    return [new Plugin({ props: { clipboardSerializer } })]
  },
})
