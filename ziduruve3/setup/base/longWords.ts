import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

/** Longer than any line. Chinese and Japanese need no blank to end one. */
const LONG_WORD = /[^\s\u2e80-\uffff]{1000}/

const known = new WeakMap<Node, boolean>()

function holdsLongWord(block: Node): boolean {
  if (block.content.size < 1000) return false
  const answer = known.get(block) ?? LONG_WORD.test(block.textContent)
  known.set(block, answer)
  return answer
}

function markLongWords(doc: Node): DecorationSet {
  const marks: Decoration[] = []
  doc.descendants((node, position) => {
    if (node.isTextblock && holdsLongWord(node)) {
      marks.push(Decoration.node(position, position + node.nodeSize, { class: 'longWord' }))
    }
    return !node.isTextblock
  })
  return DecorationSet.create(doc, marks)
}

/** The browser shapes the rest of a kerned word anew for each line: minutes for 100 KB, at every key. */
export const longWords = Extension.create({
  name: 'longWords',

  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      state: {
        init: (_, { doc }) => markLongWords(doc),
        apply: (tr, marks) => (tr.docChanged ? markLongWords(tr.doc) : marks),
      },
      props: {
        decorations(state) {
          return this.getState(state)
        },
      },
    }),
  ],
})
