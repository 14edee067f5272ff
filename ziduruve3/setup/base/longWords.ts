import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { beginsRightToLeft, findParts, hasTurns } from '../../formats/textDirection'
import { blockCut } from '../../ui/partTurningParagraphs'

/** Chinese and Japanese need no blank to end a line. */
const wordOf = (length: number) =>
  new RegExp(`(?<![^\\s\\u2e80-\\uffff])[^\\s\\u2e80-\\uffff]{${length}}`)
/** Longer than any line. */
const LONG_WORD = wordOf(1000)
/** Longer than anyone writes without a blank in Thai, Lao, Khmer or Burmese. */
const ENDLESS_WORD = wordOf(5000)
/** The editor copies the rest of a text at each mark, so that a long run has fewer of them. */
const PARTED = /\t{1000}|\t{100}|[\p{M}\p{Emoji_Modifier}]{50}/gu
const MANY_PIECES = 2000

interface Found {
  /** Of the block itself. */
  attributes: { class?: string; dir?: string }
  /** Where in the block so many tabs, accents, vowel signs or skin tones stand in a row. */
  parts: [start: number, end: number][]
  /** Where a text that changes its direction thousands of times goes on below. */
  cuts: number[]
}

const known = new WeakMap<Node, Found>()

function search(block: Node): Found {
  const parts: Found['parts'] = []
  block.forEach(({ text = '' }, offset) => {
    for (const { 0: run, index } of text.matchAll(PARTED)) {
      parts.push([offset + index, offset + index + run.length])
    }
  })
  const text = block.textContent
  const cuts: number[] = []
  if (hasTurns(text)) {
    const partsIn = findParts()
    block.forEach(({ text, type }, offset) => {
      const places = partsIn(text ?? (type.name === 'hardBreak' ? '\n' : ''))
      cuts.push(...places.map((place) => offset + place))
    })
  }
  const isEndless = ENDLESS_WORD.test(text)
  return {
    attributes: {
      ...(LONG_WORD.test(text) && { class: isEndless ? 'longWord endlessWord' : 'longWord' }),
      ...(block.childCount > MANY_PIECES && {
        dir: beginsRightToLeft(text) ? 'rtl' : 'ltr',
      }),
    },
    parts,
    cuts,
  }
}

function markLongWords(doc: Node): DecorationSet {
  const marks: Decoration[] = []
  doc.descendants((node, position) => {
    if (node.isTextblock && node.content.size >= 1000) {
      const found = known.get(node) ?? search(node)
      known.set(node, found)
      if (Object.keys(found.attributes).length > 0) {
        marks.push(Decoration.node(position, position + node.nodeSize, found.attributes))
      }
      for (const [start, end] of found.parts) {
        marks.push(Decoration.inline(position + 1 + start, position + 1 + end, { class: 'part' }))
      }
      for (const place of found.cuts) {
        marks.push(Decoration.widget(position + 1 + place, blockCut, { key: 'cut', marks: [] }))
      }
    }
    return !node.isTextblock
  })
  return DecorationSet.create(doc, marks)
}

/**
 * The browser shapes the rest of a kerned word anew for each line: minutes for 100 KB, at every key. So it
 * does with a run of tabs or of accents, unless elements part it, and with a text of thousands of turns, unless
 * blocks do. And where it is to find a block's direction itself, it looks for the first letter at each line break
 * that is drawn, and tells all pieces of a right-to-left one with each that is added. Where no blank parts the
 * words, it looks them all up in a dictionary for each line.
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
