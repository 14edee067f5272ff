import { Extension } from '@tiptap/core'
import { Plugin, PluginKey, Selection, TextSelection } from '@tiptap/pm/state'
import type { Step } from '@tiptap/pm/transform'

/** A cut after which nothing else has changed. */
interface Cut {
  /** They take it back. */
  steps: Step[]
  /** Where the selected passage ended. */
  end: number
  caret: Selection
}

const key = new PluginKey<Cut | null>('pastedBack')

const htmlOf = ({ clipboardData }: ClipboardEvent) => clipboardData?.getData('text/html') ?? ''

/**
 * What is cut and pasted back at the same place is again what it was, and so is what is pasted over itself. From a
 * piece alone nobody could tell: a cut from one line into another of a different kind leaves one line, which can be
 * of one kind only.
 */
export const pastedBack = Extension.create({
  name: 'pastedBack',
  // Before others fit the piece into what the cut has left.
  priority: 1000,

  addProseMirrorPlugins() {
    let html = ''
    return [
      new Plugin<Cut | null>({
        key,
        state: {
          init: () => null,
          apply(tr, cut, { selection }) {
            const root = tr.getMeta('appendedTransaction') ?? tr
            if (root.getMeta('uiEvent') !== 'cut') return tr.docChanged ? null : cut
            const isFirst = root === tr
            if (isFirst ? !(selection instanceof TextSelection) : !cut) return null
            const steps = tr.steps.map((step, index) => step.invert(tr.docs[index]!)).reverse()
            const earlier = isFirst ? { steps: [], end: selection.to } : cut!
            return { ...earlier, steps: [...steps, ...earlier.steps], caret: tr.selection }
          },
        },
        view({ dom }) {
          // The editor's own listener, which came first, has filled the clipboard.
          const remember = (event: ClipboardEvent) => (html = htmlOf(event))
          dom.addEventListener('cut', remember)
          return { destroy: () => dom.removeEventListener('cut', remember) }
        },
        props: {
          handleDOMEvents: {
            paste(view, event) {
              const { state, dispatch, editable } = view
              const { selection, tr } = state
              const pasted = htmlOf(event)
              if (!editable || !pasted) return false
              const cut = key.getState(state)
              if (!selection.empty) {
                const { dom } = view.serializeForClipboard(selection.content())
                if (!pasted.includes(dom.innerHTML)) return false
                tr.setSelection(Selection.near(selection.$to, -1))
              } else {
                if (!cut?.caret.eq(selection) || !html || !pasted.includes(html)) return false
                for (const step of cut.steps) tr.step(step)
                tr.setSelection(Selection.near(tr.doc.resolve(cut.end), -1))
              }
              dispatch(tr.scrollIntoView().setMeta('uiEvent', 'paste'))
              event.preventDefault()
              return true
            },
          },
        },
      }),
    ]
  },
})
