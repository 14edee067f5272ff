import { Extension } from '@tiptap/core'
import { DOMSerializer, type Fragment } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { Schema as Format } from '../../formats/html/htmlToEditorHtml'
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

/** The colour as the browser paints it, whatever its notation. What is no colour is black. */
function channelsOf(color: string): number[] {
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return []
  context.fillStyle = color
  context.fillRect(0, 0, 1, 1)
  return [...context.getImageData(0, 0, 1, 1).data.subarray(0, 3)]
}

/**
 * Whether text has this colour only because all text of its page does: it is grey, or as good as
 * black or white. On paper of the other kind it could not be read.
 */
function isInk(color: string): boolean {
  const channels = channelsOf(color)
  const [least, most] = [Math.min(...channels), Math.max(...channels)]
  return most - least < 40 || most < 80 || least > 200
}

/** Whether text has this background only because its page, or a label on it, has. */
function isPaper(color: string): boolean {
  const channels = channelsOf(color)
  const [least, most] = [Math.min(...channels), Math.max(...channels)]
  return most - least < 20 || most < 80
}

/** Painting is slow, and a browser gives each element that it copies a colour. */
function remembering(judge: (color: string) => boolean): (color: string) => boolean {
  const known = new Map<string, boolean>()
  return (color) => {
    const verdict = known.get(color) ?? judge(color)
    known.set(color, verdict)
    return verdict
  }
}

export function repairPaste(html: string, schema: Format): string {
  const judges = { isInk: remembering(isInk), isPaper: remembering(isPaper) }
  return repairPastedHtml(html, schema, judges)
}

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
