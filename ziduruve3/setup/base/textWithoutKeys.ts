import { Extension } from '@tiptap/core'
import { NodeSelection, Plugin, type Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { makeRoomForText } from './typeBesideNodes'

/** The key code with which an input method begins. */
const INPUT_METHOD_KEY = 229

const endsLink = ({ $to }: Selection) =>
  !$to.textOffset && $to.nodeBefore?.marks.some(({ type }) => type.spec.inclusive === false)

const isInLine = (selection: Selection) =>
  selection instanceof TextSelection && selection.$from.sameParent(selection.$to)

/** The browser tells of a selection with a delay, which would harm what is written over it at once. */
export function readSelection(view: EditorView): void {
  view.dom.ownerDocument.dispatchEvent(new Event('selectionchange'))
}

/** Emoji panels, dictation and input methods write without keys, which the core leaves to the browser. */
export const textWithoutKeys = Extension.create({
  name: 'textWithoutKeys',

  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, { keyCode }) {
          if (keyCode !== INPUT_METHOD_KEY) return false
          readSelection(view)
          return makeRoomForText(view)
        },
        handleDOMEvents: {
          // The browser would join two selected lines as they are drawn, where a formula has no source and a
          // picture that does not load no address.
          beforeinput(view, event) {
            if (event.inputType !== 'insertText' || !event.data) return false
            readSelection(view)
            makeRoomForText(view)
            const { selection, tr } = view.state
            if (isInLine(selection)) return false
            event.preventDefault()
            view.dispatch(tr.insertText(event.data).scrollIntoView())
            return true
          },
          // What is composed behind a link is no part of it. The core prepares the line for that, but not for a
          // selection that ends there: its first letter would stay as well. Of several selected blocks, the browser
          // would join what it draws, and lose the place of what is composed.
          compositionstart(view) {
            readSelection(view)
            const { selection, tr } = view.state
            if (selection.empty || selection instanceof NodeSelection) return
            if (endsLink(selection) || !isInLine(selection)) view.dispatch(tr.deleteSelection())
          },
        },
      },
    }),
  ],
})
