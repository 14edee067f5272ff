import {
  isDeletion,
  TEXT_KEYS,
  type EditorFrameCommands,
  type TextKey,
} from '@shared/frames/editor'
import { limitAccents } from '@shared/text/limitAccents'
import { resolveFocusPosition, type Editor } from '@tiptap/core'
import { closeHistory, redoDepth, undoDepth } from '@tiptap/pm/history'
import { DOMParser as SchemaParser, type Fragment, Node } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { nextTick } from 'vue'
import { GenericCommands } from '../bridge/generic'
import { scrollToCentre, setSurfaceAttributes } from '../setup/base/editorView'
import { searchResultClass } from '../setup/base/search'
import type { EditorCallbacks } from './editorCallbacks'
import { loadSample } from './samples'

const COMPOSITION_END_MS = 200
const SWALLOWED_REPEATS = 3
const KEYS = new Map([
  ['\n', 'Enter'],
  ['\t', 'Tab'],
])

/** Pages write an empty line as a paragraph with a break. */
const isBlankLine = ({ isTextblock, childCount, firstChild }: Node) =>
  isTextblock && (childCount === 0 || (childCount === 1 && firstChild?.type.name === 'hardBreak'))

function firstBlank(doc: Node): number | undefined {
  let place: number | undefined
  doc.descendants((node, position) => {
    if (place === undefined && isBlankLine(node)) place = position + 1
    return place === undefined
  })
  return place
}

/** What the commands objects of the word, screenplay and LaTeX pages share. */
export abstract class EditorCommands extends GenericCommands implements EditorFrameCommands {
  private savedSelection: { from: number; to: number } | null = null
  private repeatCount = 0
  private beforeTestIO: string | null = null

  constructor(
    readonly editor: Editor,
    readonly callback: EditorCallbacks,
  ) {
    super()
  }

  abstract toggle(key: string, value?: string, extra?: string): void
  /** Converts the text and hands it to `loadText`. */
  abstract setupText(text: string, format: string): Promise<void>
  abstract content(postAction: string, format: string): Promise<void>
  /** The document as it is stored in that format. */
  protected abstract storedText(format: string): Promise<string>

  toggleDelay(key: string, value?: string, extra?: string): void {
    if (!this.editor.view.composing) return this.toggle(key, value, extra)
    this.editor.commands.blur()
    setTimeout(() => this.toggle(key, value, extra), COMPOSITION_END_MS)
  }

  wrapText(prefix: string, suffix: string): void {
    const { view } = this.editor
    const { from, to } = view.state.selection
    if (suffix) view.dispatch(view.state.tr.insertText(suffix, to))
    if (prefix) view.dispatch(view.state.tr.insertText(prefix, from))
  }

  /** Takes each character as its key, so that what was typed too early becomes what it would have been. */
  typeText(text: string): void {
    const { view } = this.editor
    for (const character of text) {
      const key = KEYS.get(character)
      if (key) {
        const event = new KeyboardEvent('keydown', { key })
        view.someProp('handleKeyDown', (handle) => handle(view, event))
        continue
      }
      const { from, to } = view.state.selection
      // Without the places, since what was selected as a whole would stay so, and the next letter replace it.
      const plain = () => view.state.tr.insertText(character)
      const handled = view.someProp('handleTextInput', (handle) =>
        handle(view, from, to, character, plain),
      )
      if (!handled) view.dispatch(plain())
    }
    const { tr } = view.state
    // It arrives all at once. The pause after it has to part it from the next words, as their undo would take it along.
    if (text.length > 1) closeHistory(tr)
    view.dispatch(tr.scrollIntoView())
  }

  /** The browser takes such keys only from the user. */
  pressKey(key: TextKey | 'F6'): void {
    const { view } = this.editor
    const event = new KeyboardEvent('keydown', { key })
    if (key === 'F6') return void view.dom.dispatchEvent(event)
    if (view.someProp('handleKeyDown', (handle) => handle(view, event))) return
    const { doc, tr, selection: from } = view.state
    const { node, offset } = view.domAtPos(from.head)
    const selection = getSelection()!
    selection.collapse(node, offset)
    selection.modify('move', ...TEXT_KEYS[key])
    const to = view.posAtDOM(selection.focusNode!, selection.focusOffset)
    if (isDeletion(key)) tr.delete(Math.min(from.head, to), Math.max(from.head, to))
    else tr.setSelection(Selection.near(doc.resolve(to), to < from.head ? -1 : 1))
    view.dispatch(tr)
  }

  paste(data: Record<string, string>): void {
    const { view } = this.editor
    const clipboardData = new DataTransfer()
    for (const [type, value] of Object.entries(data)) clipboardData.setData(type, value)
    const event = new ClipboardEvent('paste', { clipboardData })
    const html = data['text/html']
    if (html) view.pasteHTML(html, event)
    else view.pasteText(data['text/plain'] ?? '', event)
  }

  saveFocus(): void {
    const { from, to } = this.editor.state.selection
    this.savedSelection = { from, to }
  }

  restoreAndRequestFocus(): void {
    if (this.savedSelection) this.editor.commands.setTextSelection(this.savedSelection)
    this.savedSelection = null
    this.editor.chain().focus().scrollIntoView().run()
  }

  /** At once: the editor's own command waits for the next picture, and keys may come before it. */
  requestFocus(): void {
    this.editor.view.focus()
  }

  requestFocusAt(position: 'start' | 'end' | 'blank' | number, scroll = true): void {
    const { view } = this.editor
    const { doc } = view.state
    const place = position === 'blank' ? (firstBlank(doc) ?? 'end') : position
    // What the line answers stands above it, and the page may be at its end.
    if (position === 'blank') view.dom.closest('.scroller')?.scrollTo(0, 0)
    const selection = resolveFocusPosition(doc, place)
    if (selection) view.dispatch(view.state.tr.setSelection(selection))
    this.requestFocus()
    if (scroll) this.scrollIntoView()
  }

  endSelection(): void {
    this.editor.commands.setTextSelection(this.editor.state.selection.to)
  }

  scrollIntoView(): void {
    this.editor.commands.scrollIntoView()
  }

  history(action: string): void {
    if (action === 'undo' || action === 'redo') this.editor.commands[action]()
  }

  configureEditorLook(
    accentColor: string,
    theme: string,
    nightVision = false,
    wantsBottom = false,
    showScroll = false,
  ): void {
    this.callback.changeAccentColor(accentColor)
    this.callback.changeTheme(theme)
    this.callback.changeWantsBottom(wantsBottom)
    this.callback.changeNightVision(nightVision)
    this.callback.changeShowScroll(showScroll)
  }

  configureEditorText(
    fontFamily: string,
    baseFontSize: number,
    fontSize: string,
    lineHeight: number,
    lineWidth: number,
    ligatures: boolean,
  ): void {
    this.callback.changeFontFamily(fontFamily)
    this.callback.changeBaseFontSize(baseFontSize)
    this.callback.changeFontSize(fontSize)
    this.callback.changeLineHeight(lineHeight)
    this.callback.changeLineWidth(lineWidth)
    this.callback.changeLigatures(ligatures)
  }

  injectCssRules(css: string): void {
    this.callback.overrideStyleCss(css)
  }

  injectLinkHead(rel?: string, type?: string, href?: string): void {
    this.callback.injectLinkHead(rel, type, href)
  }

  configureEditable(editable: boolean): void {
    this.callback.changeEditable(editable)
  }

  configureScrollMode(mode: string): void {
    this.callback.changeEditable(true)
    this.callback.changeScrollMode(mode)
  }

  configureManuallyAdjustHeight(enabled: boolean, offset: number): void {
    this.callback.changeManuallyAdjustHeight(enabled, offset)
  }

  configurePlaceholder(style: string, text: string): void {
    this.callback.changePlaceholder(style, text)
  }

  requestSetupText(format: string): Promise<void> {
    return this.setupText(this.sendToClientRequest('requestText') ?? '', format)
  }

  setupTextAsync(text: string, format: string): Promise<void> {
    return this.setupText(text, format)
  }

  sendActiveStates(states: object): void {
    this.sendToClientObject('activeStates', states)
  }

  sendHistoryStates(canUndo: boolean, canRedo: boolean): void {
    this.sendToClientBooleanBoolean('history', 'canUndo', canUndo, 'canRedo', canRedo)
  }

  sendLiftSinkStates(canLift: boolean, canSink: boolean): void {
    this.sendToClientBooleanBoolean('liftSink', 'canLift', canLift, 'canSink', canSink)
  }

  sendDirtyState(dirty: boolean): void {
    this.sendToClientBoolean('dirty', 'dirtyState', dirty)
  }

  sendWordCharCount(characters: number, words: number): void {
    this.sendToClientNumberNumber('wordCharCount', 'wordCount', words, 'charCount', characters)
  }

  getSelectedText(): string {
    return this.gatherText(this.editor.state.selection.content().content).trim()
  }

  startFind(term: string, caseSensitive = false, wholeWord = false): number {
    this.editor.commands.setSearchTerm(term, caseSensitive, wholeWord)
    this.scrollToActiveSearchResult()
    return this.editor.storage.search.count.value
  }

  findNext(): void {
    this.editor.commands.findNext()
    this.scrollToActiveSearchResult()
  }

  findPrev(): void {
    this.editor.commands.findPrev()
    this.scrollToActiveSearchResult()
  }

  endFind(): void {
    this.editor.commands.setSearchTerm('', true, false)
  }

  replace(replacement: string, all: boolean): void {
    const chain = this.editor.chain().setReplaceTerm(replacement)
    if (all) chain.replaceAll().run()
    else chain.replace().run()
  }

  save(): void {
    this.callback.didSave()
  }

  /** A load is not an edit: it cannot be undone and leaves the unsaved-changes flag alone. */
  setContent(html: string): void {
    const doc = this.readHtml(html)
    this.forgetHistory()
    const chain = this.editor.chain().setMeta('addToHistory', false)
    chain.setContent(doc, { emitUpdate: false }).run()
  }

  onPlaceholderButtonClicked(id?: string): void {
    this.sendToClientStringString('open', 'what', 'placeholder', 'val', id ?? '')
  }

  nudge(): void {
    this.sendToClientString('trigger', 'what', 'nudge')
  }

  /** Keeps the caret inside the document, and slows held arrow keys to a quarter. */
  handleMacCatalystBug(): void {
    setSurfaceAttributes(this.editor, { spellcheck: 'false' })
    document.addEventListener('keydown', (event) => {
      const backwards = event.key === 'ArrowLeft' || event.key === 'ArrowUp'
      const forwards = event.key === 'ArrowRight' || event.key === 'ArrowDown'
      const { selection, doc } = this.editor.state
      const atEnd = selection.anchor >= doc.content.size - 1
      if ((backwards && selection.anchor < 1) || (forwards && atEnd)) {
        event.preventDefault()
      } else if (event.repeat && (backwards || forwards)) {
        this.repeatCount = (this.repeatCount + 1) % (SWALLOWED_REPEATS + 1)
        if (this.repeatCount > 0) event.preventDefault()
      }
    })
  }

  /** For developers: shows what saving in that format and opening again would give. */
  async testIO(format: string): Promise<void> {
    const stored = await this.storedText(format)
    this.beforeTestIO = this.editor.getHTML()
    await this.setupText(stored, format)
  }

  undoTestIO(): void {
    if (this.beforeTestIO !== null) this.setContent(this.beforeTestIO)
    this.beforeTestIO = null
  }

  /** For developers: loads a file of `samples`. */
  async testText(name: string): Promise<void> {
    const { text, type } = await loadSample(name)
    await this.setupText(text, type)
  }

  scrollToActiveSearchResult(): void {
    scrollToCentre(document.querySelector(`.${searchResultClass}.active`))
  }

  gatherText(parent: Node | Fragment): string {
    const { content } = parent instanceof Node ? parent.content : parent
    return content
      .map((node) => node.text ?? this.gatherText(node) + (node.isBlock ? '\n' : ''))
      .join('')
  }

  /** The end of every `setupText`: the host hears of the text once it is on the page. */
  protected async loadText(editorHtml: string): Promise<void> {
    this.setContent(editorHtml)
    this.callback.textHandled()
    await nextTick()
    this.sendToClientBoolean('textHandled', 'isHandled', true)
  }

  protected readHtml(html: string): Node {
    // Blanks that the writer typed are part of the text.
    const options = { preserveWhitespace: true }
    return SchemaParser.fromSchema(this.editor.schema).parse(this.parseHtml(html), options)
  }

  /** The elements belong to an inert document: nothing in them runs or loads. */
  protected parseHtml(html: string): HTMLElement {
    return new DOMParser().parseFromString(`<body>${limitAccents(html)}`, 'text/html').body
  }

  /** Undoing an earlier deletion would bring text of the previous document into this one. */
  private forgetHistory(): void {
    const { editor } = this
    if (!undoDepth(editor.state) && !redoDepth(editor.state)) return
    const { plugins } = editor.state
    editor.unregisterPlugin('history')
    editor.view.updateState(editor.state.reconfigure({ plugins }))
  }
}
