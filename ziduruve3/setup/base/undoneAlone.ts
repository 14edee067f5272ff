import { Extension } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'

const EVENTS = ['paste', 'cut', 'drop']

/** To take back a paste must not take the words with it that were typed right before or after it. */
export const undoneAlone = Extension.create({
  name: 'undoneAlone',

  dispatchTransaction({ transaction, next }) {
    if (!EVENTS.includes(transaction.getMeta('uiEvent'))) return next(transaction)
    next(closeHistory(transaction))
    next(closeHistory(this.editor.state.tr))
  },
})
