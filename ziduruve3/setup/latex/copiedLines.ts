import { Extension } from '@tiptap/core'
import { type Node, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

const BOXES = ['fragment', 'commandFragmentArg']
const WITH_ENTRIES =
  /^(?:thebibliography|questions|(?:sub)?parts|tasks|checkboxes|oneparchoices|(?:cv)?columns|europecv)$/

/** TeX refuses a caption or an entry that stands elsewhere. */
const isNeeded = ({ attrs, children }: Node) =>
  WITH_ENTRIES.test(attrs.name) || children.some(({ type }) => type.name === 'figcaption')

/** What a piece holds below the innermost of the boxes around it that are left. */
function withoutBoxes(slice: Slice, isLeft: (box: Node, isOpen: boolean) => boolean): Slice {
  let lines = slice
  let { content, openStart, openEnd } = slice
  while (content.childCount === 1 && !content.firstChild!.isTextblock) {
    const box = content.firstChild!
    const isOpen = openStart > 1 && openEnd > 1
    content = box.content
    openStart = Math.max(openStart - 1, 0)
    openEnd = Math.max(openEnd - 1, 0)
    if (BOXES.includes(box.type.name) && isLeft(box, isOpen))
      lines = new Slice(content, openStart, openEnd)
  }
  return lines
}

/** A second letter, slide or bibliography would begin where lines of the first are pasted. */
export const copiedLines = Extension.create({
  name: 'copiedLines',
  // Before whole lines, which are closed with all that they stand in.
  priority: 120,

  addProseMirrorPlugins() {
    const transformCopied = (slice: Slice) =>
      withoutBoxes(slice, (box, isOpen) => isOpen && !isNeeded(box))
    const transformPasted = (slice: Slice, { state }: EditorView) => {
      const { $from } = state.selection
      const names = Array.from({ length: $from.depth }, (_, depth) => $from.node(depth).attrs.name)
      return withoutBoxes(slice, (box) => isNeeded(box) && names.includes(box.attrs.name))
    }
    return [new Plugin({ props: { transformCopied, transformPasted } })]
  },
})
