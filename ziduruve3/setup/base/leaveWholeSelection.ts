import { Extension } from '@tiptap/core'
import { AllSelection, Plugin, Selection, TextSelection } from '@tiptap/pm/state'

const MOVES = /^(?:ArrowLeft|ArrowRight|Home|End|Page)/

/**
 * The browser moves no caret out of a selection whose ends lie outside of the text, and the next
 * key would replace the whole document. So we put its ends into the text first.
 */
export const leaveWholeSelection = Extension.create({
  name: 'leaveWholeSelection',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown({ state, dispatch }, { key, shiftKey, ctrlKey, altKey }) {
          const { selection, tr } = state
          if (!(selection instanceof AllSelection) || shiftKey || !MOVES.test(key)) return false
          const text = TextSelection.between(selection.$from, selection.$to)
          // Which end an arrow leads to depends on the direction of the text.
          const isArrow = key.startsWith('Arrow') && !ctrlKey && !altKey
          dispatch(tr.setSelection(isArrow ? text : Selection.near(text.$to, -1)))
          return false
        },
      },
    }),
  ],
})
