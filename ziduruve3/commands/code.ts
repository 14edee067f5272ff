import { GenericCommands } from '../bridge/generic'

export interface CodeCallbacks {
  changeText(text: string, lang: string, what: string): void
  /** Forgets the undo history, so that the loaded text cannot be undone. */
  textHandled(): void
  changeAccentColor(color: string): void
  changeTheme(theme: string): void
  changeFontSize(size: string): void
  changeEditable(editable: boolean): void
  getText(): string
  /** The language value that the host gave. */
  getType(): string
  /** The kind of content that the host gave. */
  getWhat(): string
}

export class CodeCommands extends GenericCommands {
  constructor(
    private readonly editor: { focus(): void },
    private readonly callback: CodeCallbacks,
  ) {
    super()
  }

  configureEditorLook(accentColor: string, theme: string): void {
    this.callback.changeAccentColor(accentColor)
    this.callback.changeTheme(theme)
  }

  /** Hosts give every page a base size; here the size name alone counts. */
  configureEditorText(_baseFontSize: number, fontSize: string): void {
    this.callback.changeFontSize(fontSize)
  }

  async setupText(text: string, lang: string, what = ''): Promise<void> {
    this.callback.changeText(text, lang, what)
    this.callback.textHandled()
    this.sendToClientBoolean('textHandled', 'isHandled', true)
  }

  setupTextOnLangChange(lang: string): void {
    this.callback.changeText(this.callback.getText(), lang, this.callback.getWhat())
    this.sendToClientBoolean('textHandled', 'isHandled', true)
  }

  setupTextAsync(text: string, lang: string, what?: string): Promise<void> {
    return this.setupText(text, lang, what)
  }

  configureEditable(editable: boolean): void {
    this.callback.changeEditable(editable)
  }

  async content(postAction: string): Promise<void> {
    const text = this.callback.getText()
    const fault = await findFault(text, this.callback.getType(), this.callback.getWhat())
    if (fault === undefined) {
      this.sendToClientStringString('content', 'postAction', postAction, 'data', text)
    } else {
      this.sendToClientStringString('content', 'postAction', 'error', 'errMsg', fault)
    }
  }

  requestFocus(): void {
    this.editor.focus()
  }
}

/** What is wrong with the text; the empty message when it cannot be parsed at all. */
async function findFault(text: string, lang: string, what: string): Promise<string | undefined> {
  try {
    if (lang === 'yaml') (await import('yaml')).parse(text)
    if (lang === 'latex') return (await import('../formats/latexFault')).latexFault(text, what)
  } catch {
    return ''
  }
}
