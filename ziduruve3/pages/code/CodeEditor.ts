/*
 * Wraps a CodeMirror view whose language, theme, read-only state and undo history can change after
 * it is built. Each of the four sits in its own compartment, whose content configure replaces
 * without touching the others. Text is given back with the line end found in the text last set.
 */
import { defaultKeymap, history, historyKeymap, indentWithTab } from '@codemirror/commands'
import { highlightSelectionMatches } from '@codemirror/search'
import { Compartment, EditorState, type Extension } from '@codemirror/state'
import { EditorView, keymap } from '@codemirror/view'
import { loadLanguage } from './languages'
import { themes } from './themes'

const SCROLL_MARGIN = 16

export class CodeEditor {
  private readonly language = new Compartment()
  private readonly theme = new Compartment()
  private readonly readOnly = new Compartment()
  private readonly undoHistory = new Compartment()
  private wantedLanguage = ''
  /** Files of Windows end their lines with two characters, and keep them. */
  private lineEnd = '\n'

  readonly view: EditorView

  constructor(name: string, additions: Extension) {
    this.view = new EditorView({
      extensions: [
        additions,
        EditorView.contentAttributes.of({ 'aria-label': window.frameElement?.ariaLabel ?? name }),
        highlightSelectionMatches(),
        keymap.of([...defaultKeymap, ...historyKeymap, indentWithTab]),
        EditorView.lineWrapping,
        EditorView.scrollMargins.of(() => ({ top: SCROLL_MARGIN, bottom: SCROLL_MARGIN })),
        this.language.of([]),
        this.theme.of([]),
        this.readOnly.of([]),
        this.undoHistory.of(history()),
      ],
    })
  }

  getText(): string {
    const { doc } = this.view.state
    return doc.sliceString(0, doc.length, this.lineEnd)
  }

  setText(text: string): void {
    // Must come before the comparison, since getText joins the lines with it: with '\n' still in
    // place, an unchanged 'a\r\nb' would read as 'a\nb' and be replaced. The first line end found
    // stands for the whole text.
    this.lineEnd = /\r?\n/.exec(text)?.[0] ?? '\n'
    // An equal text is not dispatched, which leaves the cursor and the undo history as they are.
    if (text === this.getText()) return
    const insert = this.view.state.toText(text)
    const changes = { from: 0, to: this.view.state.doc.length, insert }
    // The length is that of the parsed text, where a line end counts as one: 'a\r\nb' has four
    // characters but ends at 3.
    this.view.dispatch({ changes, selection: { anchor: insert.length } })
  }

  clearHistory(): void {
    // Two dispatches are needed: the first removes the history's state, the second starts an empty
    // one. A single step would carry the old state over.
    this.configure(this.undoHistory, [])
    this.configure(this.undoHistory, history())
  }

  async setLanguage(lang: string): Promise<void> {
    this.wantedLanguage = lang
    const mode = await loadLanguage(lang)
    // Modes load asynchronously, so one asked for earlier may arrive later; it is dropped unless
    // its language is still wanted.
    if (this.wantedLanguage === lang) this.configure(this.language, mode)
  }

  setTheme(name: keyof typeof themes): void {
    this.configure(this.theme, themes[name])
  }

  setEditable(editable: boolean): void {
    this.configure(this.readOnly, EditorState.readOnly.of(!editable))
  }

  focus(): void {
    this.view.focus()
  }

  private configure(compartment: Compartment, extension: Extension): void {
    this.view.dispatch({ effects: compartment.reconfigure(extension) })
  }
}
