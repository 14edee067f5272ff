import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

/** Longer than any line. Chinese and Japanese need no blank to end one. */
const LONG_WORD = /[^\s\u2e80-\uffff]{1000}/
const TABS = /\t{100}/g

interface Found {
  hasLongWord: boolean
  /** Where in the block a hundred tabs begin. */
  tabs: number[]
}

const known = new WeakMap<Node, Found>()

function search(block: Node): Found {
  const tabs: number[] = []
  block.forEach(({ text = '' }, offset) => {
    for (const { index } of text.matchAll(TABS)) tabs.push(offset + index)
  })
  return { hasLongWord: LONG_WORD.test(block.textContent), tabs }
}

function markLongWords(doc: Node): DecorationSet {
  const marks: Decoration[] = []
  doc.descendants((node, position) => {
    if (node.isTextblock && node.content.size >= 1000) {
      const found = known.get(node) ?? search(node)
      known.set(node, found)
      if (found.hasLongWord) {
        marks.push(Decoration.node(position, position + node.nodeSize, { class: 'longWord' }))
      }
      for (const offset of found.tabs) {
        const start = position + 1 + offset
        marks.push(Decoration.inline(start, start + 100, { class: 'tabs' }))
      }
    }
    return !node.isTextblock
  })
  return DecorationSet.create(doc, marks)
}

/**
 * The browser shapes the rest of a kerned word anew for each line: minutes for 100 KB, at every key. So it
 * does with a run of tabs, unless elements part it.
 */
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
