/*
 * Builds the single editor of a page and connects it with the host in both directions. What the
 * host asks for arrives through the callbacks, most of which only write to reactive state, from
 * where watchers and computed styles carry it on. What happens in the editor goes the other way,
 * through its events and the watchers, as messages sent by the commands. Both editor and commands
 * stay undefined until the mode has loaded after mounting, so whatever uses them has to allow for
 * that.
 */
import { useTimeoutFn } from '@vueuse/core'
import { redoDepth, undoDepth } from '@tiptap/pm/history'
import { Editor } from '@tiptap/vue-3'
import { computed, inject, type InjectionKey, onBeforeUnmount, onMounted, provide } from 'vue'
import { ref, shallowRef, watch, watchEffect } from 'vue'
import type { EditorCommands } from '../../commands/editor'
import type { EditorCallbacks } from '../../commands/editorCallbacks'
import { setSurfaceAttributes } from '../../setup/base/editorView'
import { injectLinkHead, overrideStyleCss } from '../../ui/head'
import { useFrameLook } from '../../ui/useFrameLook'
import { loadMode } from './modes'
import { handlePlaceholder } from './placeholderText'
import { installSamsungWorkaround } from './samsung'
import { useCaretScrolling } from './useCaretScrolling'
import { usePageLayout } from './usePageLayout'

const COUNT_DELAY_MS = 1500
const IDLE_DELAY_MS = 3000

/** The logic that the word, screenplay and LaTeX pages share. */
export type EditorPageMixin = ReturnType<typeof createEditorPage>

const EDITOR_PAGE: InjectionKey<EditorPageMixin> = Symbol('editor page')

/** Starts the page's editor; `documentClass` is the class that its style sheet is keyed on. */
export function useEditorPage(documentClass: string): EditorPageMixin {
  // Has to run synchronously in a component's setup, as the hooks, watchers and provide inside
  // attach to the current component.
  const page = createEditorPage(documentClass)
  provide(EDITOR_PAGE, page)
  return page
}

/**
 * For descendants only: Vue does not hand a component what it has provided itself.
 */
export function injectEditorPage(): EditorPageMixin {
  const page = inject(EDITOR_PAGE)
  if (!page) throw new Error('This component belongs inside an editor page')
  return page
}

function createEditorPage(documentClass: string) {
  const editor = shallowRef<Editor>()
  const commands = shallowRef<EditorCommands>()
  const dirty = ref(false)
  const idle = ref(true)
  const look = useFrameLook()
  const layout = usePageLayout()
  const { settings } = layout
  const { followCaret, holdsStill, changeScrollMode } = useCaretScrolling(editor, layout)

  // Counts transactions and other changes worth a new look. Its value means nothing beyond being
  // above 0 once there is something to read.
  const revision = ref(0)
  const refresh = () => void revision.value++

  /** A value that follows the editor's state, and is `initial` until there is an editor. */
  function observe<Value>(read: (editor: Editor) => Value, initial: Value) {
    // The shallow ref changes only when the editor itself is replaced, so reading the counter is
    // what makes each refresh compute the value anew.
    return computed(() => (revision.value > 0 && editor.value ? read(editor.value) : initial))
  }

  function getEditorClasses() {
    return `${documentClass} editor paper text2${settings.nightVision ? ' vision' : ''}`
  }

  // Sends nothing in a mode whose extensions keep no character count.
  function countWordChar() {
    const count = editor.value?.storage.characterCount
    if (count) commands.value?.sendWordCharCount(count.characters(), count.words())
  }
  const later = { immediate: false }
  // Each start clears the timer before it, so the count waits for a pause of 1.5 seconds instead
  // of running at every key.
  const { start: requestCount } = useTimeoutFn(countWordChar, COUNT_DELAY_MS, later)
  const { start: fallIdle } = useTimeoutFn(() => (idle.value = true), IDLE_DELAY_MS, later)

  function wakeIdle() {
    idle.value = false
    fallIdle()
  }

  function deleteSelectedNode() {
    if (!editor.value) return
    const { doc, selection } = editor.value.state
    // The node right behind the start of the selection is selected if it ends where the selection
    // ends: an image of size 1 at 12, with a selection from 12 to 13. A word selected from 5 to 9
    // could pass the same test, so text is ruled out. An empty selection never passes, as no node
    // has size 0.
    const node = doc.nodeAt(selection.from)
    const isSelected = node && !node.isText && selection.from + node.nodeSize === selection.to
    if (isSelected) editor.value.commands.deleteSelection()
  }

  const callbacks: EditorCallbacks = {
    textHandled: requestCount,
    changeEditable: (editable) => (settings.editable = editable),
    changeWantsBottom: (wanted) => (settings.wantsBottom = wanted),
    changeShowScroll: (shown) => (settings.showScroll = shown),
    changeScrollMode,
    changeAccentColor: look.changeAccentColor,
    changeTheme: look.changeTheme,
    changeNightVision: (on) => (settings.nightVision = on),
    changeFontFamily: (family) => (settings.fontFamily = family),
    changeFontSize: (step) => (settings.fontSize = step),
    changeBaseFontSize: (pixels) => (settings.baseFontSize = pixels),
    changeLineHeight: (factor) => (settings.lineHeight = factor),
    changeLineWidth: (characters) => (settings.lineWidth = characters),
    changeLigatures: (on) => (settings.ligatures = on),
    changeManuallyAdjustHeight: layout.handleManuallyAdjustedHeight,
    changePlaceholder(style, text) {
      if (editor.value) handlePlaceholder(editor.value.storage.placeholder, style, text)
      // Changing the storage is no transaction, so observed values would otherwise stay as they
      // were.
      refresh()
    },
    overrideStyleCss,
    injectLinkHead,
    didSave: () => (dirty.value = false),
    didUpdate: () => (dirty.value = true),
  }

  onMounted(async () => {
    // An empty parameter falls back to md as well, which ?? would not do.
    const formatType = new URLSearchParams(location.search).get('formatType') || 'md'
    const { Setup, Commands } = await loadMode(formatType)
    editor.value = new Editor({
      extensions: new Setup().getExtensions(formatType),
      editorProps: {
        attributes: {
          class: getEditorClasses(),
          'aria-label': window.frameElement?.ariaLabel ?? document.title,
        },
        handleScrollToSelection: holdsStill,
      },
      // Tiptap emits this from a timer after the constructor has returned, so the commands
      // assigned below are already there.
      onCreate({ editor: created }) {
        commands.value?.sendEditorReady()
        installSamsungWorkaround(created)
        refresh()
      },
      onUpdate() {
        dirty.value = true
        requestCount()
      },
      onTransaction: refresh,
      onSelectionUpdate: followCaret,
    })
    window.commands = commands.value = new Commands(editor.value, callbacks)
  })
  onBeforeUnmount(() => editor.value?.destroy())

  const atOnce = { flush: 'sync' } as const
  // Sent only when the value flips: ten edits in a row report once. Being synchronous, an edit and
  // a save within one tick are both reported, where a batched watcher would see no change.
  watch(dirty, (value) => commands.value?.sendDirtyState(value), atOnce)
  // Without `false`, switching would count as an edit.
  watch(
    () => settings.editable,
    (editable) => editor.value?.setEditable(editable, false),
    atOnce,
  )
  // A change before the editor exists can be skipped, since the constructor reads the classes
  // afresh.
  watch(getEditorClasses, (names) => {
    if (editor.value) setSurfaceAttributes(editor.value, { class: names })
  })
  watchEffect(() => {
    const textColor = look.resolvedTheme.value === 'dark' ? '255, 255, 255' : '0, 0, 0'
    document.documentElement.style.setProperty('--text-color', textColor)
  })

  const undoState = observe(({ state }) => undoDepth(state) > 0, false)
  const redoState = observe(({ state }) => redoDepth(state) > 0, false)
  // Both states go together whenever either flips. A second edit, from depth 1 to 2, sends
  // nothing.
  watch([undoState, redoState], (states) => commands.value?.sendHistoryStates(...states))

  return { editor, commands, layout, idle, observe, wakeIdle, deleteSelectedNode }
}
