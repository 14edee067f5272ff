import { Extension } from '@tiptap/core'
import { closeHistory, isHistoryTransaction } from '@tiptap/pm/history'

const EVENTS = ['paste', 'cut', 'drop']

interface LastChange {
  removed: boolean
  /** Which word of an input method it belonged to. */
  composition: unknown
}

/**
 * To take back a paste must not take the words with it that were typed right before or after it. Nor may words
 * that are deleted or replaced go with those typed before: only a step between the two brings them back.
 */
export const undoneAlone = Extension.create<object, LastChange>({
  name: 'undoneAlone',

  addStorage: () => ({ removed: false, composition: undefined }),

  dispatchTransaction({ transaction, next }) {
    const { state } = this.editor
    // The library makes a text plain once all of it is selected and gone. Earlier steps would no longer fit.
    if (isHistoryTransaction(transaction)) transaction.setMeta('preventClearDocument', true)
    if (EVENTS.includes(transaction.getMeta('uiEvent'))) {
      next(closeHistory(transaction))
      return next(closeHistory(this.editor.state.tr))
    }
    if (transaction.docChanged) {
      const composition = transaction.getMeta('composition')
      const removed =
        !state.selection.empty || transaction.doc.content.size < state.doc.content.size
      const isSameWord = composition !== undefined && composition === this.storage.composition
      if (removed && !this.storage.removed && !isSameWord) closeHistory(transaction)
      Object.assign(this.storage, { removed, composition })
    }
    next(transaction)
  },
})
