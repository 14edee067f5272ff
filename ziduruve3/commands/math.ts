/*
 * Passes the host's settings and texts on to the math page and sends the page's text back on
 * request. Loading follows a fixed order: the text changes, the undo history is forgotten, and
 * then the host hears that the text is handled. Settings go straight to the callbacks, and no
 * state is kept here.
 */
import { GenericCommands } from '../bridge/generic'

export interface MathCallbacks {
  changeText(text: string): void
  /** Forgets the undo history, so that the loaded text cannot be undone. */
  textHandled(): void
  changeAccentColor(color: string): void
  changeTheme(theme: string): void
  changeBaseFontSize(pixels: number): void
  changeFontSize(step: string): void
  getText(): string
}

/** The commands of the math page, which knows only texts of the type "tex". */
export class MathCommands extends GenericCommands {
  constructor(
    private readonly editor: { focus(): void },
    private readonly callback: MathCallbacks,
  ) {
    super()
  }

  configureEditorLook(accentColor: string, theme: string): void {
    this.callback.changeAccentColor(accentColor)
    this.callback.changeTheme(theme)
  }

  configureEditorText(baseFontSize: number, step: string): void {
    this.callback.changeBaseFontSize(baseFontSize)
    this.callback.changeFontSize(step)
  }

  setupText(text: string, type: string): void {
    // Another type is dropped silently: the page keeps its text and the host gets no
    // "textHandled".
    if (type !== 'tex') return
    this.callback.changeText(text)
    this.callback.textHandled()
    this.sendToClientBoolean('textHandled', 'isHandled', true)
  }

  /**
   * Does the same work before it returns; there is no promise to wait for.
   */
  setupTextAsync(text: string, type: string): void {
    this.setupText(text, type)
  }

  content(postAction: string, type: string): void {
    if (type !== 'tex') return
    const data = this.callback.getText()
    // The action comes back unchanged beside the text, so the host can tell which request this
    // answers.
    this.sendToClientStringString('content', 'postAction', postAction, 'data', data)
  }

  requestFocus(): void {
    this.editor.focus()
  }
}
