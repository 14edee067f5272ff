/*
 * Keeps the linter's marks as the state of a plugin, where null means off. The command switches
 * that state through the meta of a transaction. The plugin's view notices this, or an edit, waits
 * for a pause and sends the text away; the answer returns as meta, too, with new decorations.
 * Until then, the old marks move along with the edits.
 */
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { lintText } from '../../analysis/requests'
import { textRuns } from '../base/searchResults'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    linter: { enableLinter(enabled: boolean): ReturnType }
  }
}

const PAUSE_MS = 1000

/** The marks, or null while the linter is off. */
const linterKey = new PluginKey<DecorationSet | null>('linter')

/** Line feeds fill the gaps, so that an offset in the text is a position in the document. */
function textByPosition(doc: Node): string {
  // A run "ab" that starts at position 1 gives "\nab", with "a" at offset 1. This needs the runs
  // in the order of the document.
  return textRuns(doc).reduce((all, { start, text }) => all.padEnd(start, '\n') + text, '')
}

async function markSuggestions(view: EditorView): Promise<void> {
  const { doc } = view.state
  const { suggestions } = await lintText(textByPosition(doc))
  // The offsets fit only the document that was sent. An edit in the meantime has set a timer of
  // its own, and a linter that is off by now must not get marks.
  if (view.state.doc !== doc || !linterKey.getState(view.state)) return
  const marks = suggestions.map(({ index, offset, reason }) =>
    Decoration.inline(index, index + offset, { class: 'lintSuggestion', title: reason }),
  )
  view.dispatch(view.state.tr.setMeta(linterKey, DecorationSet.create(doc, marks)))
}

/** Underlines what the prose linter remarks on, whenever the writer pauses. Off at first. */
export const linter = Extension.create({
  name: 'linter',

  addCommands: () => ({
    enableLinter:
      (enabled) =>
      ({ tr, state }) => {
        // Switching on twice keeps the marks that are there. The empty set still counts as on.
        tr.setMeta(linterKey, enabled ? (linterKey.getState(state) ?? DecorationSet.empty) : null)
        return true
      },
  }),

  addProseMirrorPlugins() {
    let timer: number | undefined
    return [
      new Plugin<DecorationSet | null>({
        key: linterKey,
        state: {
          init: () => null,
          apply(tr, marks) {
            const next: DecorationSet | null | undefined = tr.getMeta(linterKey)
            // Undefined means that the transaction says nothing about the linter, while null
            // switches it off, so the two must be told apart.
            return next === undefined ? marks && marks.map(tr.mapping, tr.doc) : next
          },
        },
        props: { decorations: (state) => linterKey.getState(state) },
        view: () => ({
          update(view, before) {
            // Neither a moved caret nor the arrival of marks changes the document, so they ask for
            // nothing new. Switching on does, even with the same text.
            const isCurrent = linterKey.getState(before) && before.doc === view.state.doc
            if (!linterKey.getState(view.state) || isCurrent) return
            clearTimeout(timer)
            timer = window.setTimeout(() => markSuggestions(view), PAUSE_MS)
          },
          destroy: () => clearTimeout(timer),
        }),
      }),
    ]
  },
})
