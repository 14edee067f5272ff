/*
 * Builds a history with one edit that no longer fits the document, and checks that readHistory
 * stops there but keeps what can be undone before it.
 */
import { closeHistory, history } from '@tiptap/pm/history'
import { Schema } from '@tiptap/pm/model'
import { EditorState, type Transaction } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { readHistory } from './keptHistory'

const schema = new Schema({ nodes: { doc: { content: 'text*' }, text: {} } })

test('an edit that cannot be undone leaves those that were made after it', () => {
  let state = EditorState.create({ schema, plugins: [history()] })
  // Closing the history makes each edit an undo step of its own.
  const take = (tr: Transaction) => void (state = state.apply(closeHistory(tr)))
  take(state.tr.insertText('some words'))
  take(state.tr.insertText(' more', 10))
  // As if the text had changed unknown to the history.
  const historyState: unknown = Reflect.get(state, 'history$')
  take(state.tr.delete(0, 15).setMeta('history$', { historyState }))
  // Undoing the second edit would delete 10 to 15 in a document that is now empty.
  expect(readHistory(state).undone).toEqual([])

  take(state.tr.insertText('last'))
  expect(readHistory(state).undone).toHaveLength(1)
})
