import { combineTransactionSteps, getChangedRanges } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

const PALETTE_SIZE = 60

/** "@john (V.O.)" is spoken by JOHN. */
export function normalizeName(cue: string): string {
  return cue
    .replace(/^@|\(.*/gs, '')
    .trim()
    .toUpperCase()
}

/** The place of a name's colour in the palette of the page's style sheet. */
export function colorKey(name: string): number {
  let hash = 0
  for (let index = 0; index < name.length; index++) {
    hash = (Math.imul(hash, 31) + name.charCodeAt(index)) | 0
  }
  return Math.abs(hash) % PALETTE_SIZE
}

/**
 * The markers of a note or a dual cue are no part of the name. Were the name to change with the
 * last of them, the editor would not run their typing rule.
 */
const nameInCue = (cue: string) => normalizeName(cue.replace(/\^|\[\[.*/gs, ''))

/** Keeps `name` in step with the whole cue, however the cue was edited. A load is no edit. */
export function nameRefresh(): Plugin {
  return new Plugin({
    appendTransaction(transactions, before, state) {
      if (transactions.some((tr) => tr.getMeta('addToHistory') === false)) return null
      const changes = combineTransactionSteps(before.doc, [...transactions])
      const { tr } = state
      for (const { newRange } of getChangedRanges(changes)) {
        state.doc.nodesBetween(newRange.from, newRange.to, (node, position) => {
          const name = node.type.name === 'character' && nameInCue(node.textContent)
          if (name && name !== nameInCue(node.attrs.name)) {
            tr.setNodeAttribute(position, 'name', name)
          }
          return !node.isTextblock
        })
      }
      return tr.docChanged ? tr : null
    },
  })
}
