import {
  initialWordActiveStates,
  type WordFrameCommands,
  type WordMessage,
  type WordMessages,
} from '@shared/frames/word'
import { computedAsync, until, useEventListener } from '@vueuse/core'
import { composed, useComposition } from '@window/kit/composition'
import { contextMenu } from '@window/kit/contextMenu'
import { isCovered } from '@window/kit/dialogs/isCovered'
import { SEEN_AFTER_MS, TWICE_WITHIN_MS, useSecondPress } from '@window/kit/secondPress'
import {
  behindCaret,
  leavingText,
  screenAwaited,
  splitAtPastes,
  takeKeys,
  typedAhead,
} from '@window/kit/typedAhead'
import { useFrame } from '@window/kit/useFrame'
import { useMainStore } from '@window/services/mainStore'
import {
  computed,
  nextTick,
  ref,
  shallowReactive,
  shallowRef,
  watch,
  watchEffect,
  type Ref,
} from 'vue'
import { useTheme } from 'vuetify'
import { resolveFontRule } from '../fonts/editorFonts'
import type { EntryText, OpenedEntry } from '../storedEntry'
import { configureEditorFrame } from './configureEditorFrame'

export const EDITOR_FRAME_ADDRESS = '/ziduruve3/word/index.html?formatType=html'

export type EditorFrame = ReturnType<typeof useEditorFrame>

/** What the frame has last reported about the caret and the document. */
export type FrameState = Pick<WordMessages, 'activeStates' | 'history' | 'liftSink'> & {
  counts: WordMessages['wordCharCount'] | null
}

interface FrameEvents {
  onOpen: (request: WordMessages['open']) => void
  onSaveKey: () => void
  onLoadFailed: (error: unknown) => void
}

export function useEditorFrame(
  element: Readonly<Ref<HTMLIFrameElement | null>>,
  { id, content, unsaved }: Pick<OpenedEntry, 'id' | 'content' | 'unsaved'>,
  { onOpen, onSaveKey, onLoadFailed }: FrameEvents,
) {
  const settings = useMainStore()
  const theme = useTheme()
  const font = computedAsync(() => resolveFontRule(settings.fontFamily))

  /** Until the text is in the frame, the frame's document is not the entry's. */
  const loaded = ref(false)
  /** It may be that the journal lacks it after all. */
  let saved: EntryText = unsaved?.saving ?? content
  /** The edited text as it was last read out of the frame; null while it is untouched. */
  let text = unsaved?.text ?? null
  let caret = unsaved?.caret ?? null
  let history = unsaved?.history ?? null
  /** Counts those since the last save. */
  const edits = ref(text === null && saved.text === content.text ? 0 : 1)
  const early = typedAhead
  /** Meanwhile, the text already has some of the early words. */
  let inserting = false
  early.value = (unsaved?.early ?? '') + early.value
  const dirty = computed(() => edits.value > 0 || early.value !== '')
  const page = shallowRef<Document>()
  const state = shallowReactive<FrameState>({
    activeStates: initialWordActiveStates(),
    history: { canUndo: false, canRedo: false },
    liftSink: { canLift: false, canSink: false },
    counts: null,
  })
  let receiveContent: ((html: string) => void) | undefined

  const { commands } = useFrame<WordFrameCommands, WordMessage>(element, {
    ready: (_, frame) => start(frame).catch(onLoadFailed),
    activeStates: (data) => (state.activeStates = data),
    history: (data) => (state.history = data),
    liftSink: (data) => (state.liftSink = data),
    wordCharCount: (data) => (state.counts = data),
    content: ({ data }) => receiveContent?.(data),
    key: ({ val }) => val === 'mod-s' && onSaveKey(),
    open: onOpen,
  })

  const hasField = composed().then(() => {
    screenAwaited.value = false
    return nextTick()
  })

  async function load(
    frame: WordFrameCommands,
    loading: Promise<void>,
    beginning: 'blank' | 'end' = 'end',
  ): Promise<void> {
    await loading
    // The text can take the focus only some time after this.
    frame.configureScrollMode('padding')
    await hasField
    await composed()
    loaded.value = true
    const { activeElement } = document
    const isAtTool = activeElement?.matches('button') && !isCovered(activeElement)
    // The user may be typing there, or have gone to a tool, since before the text came.
    if (!isCovered(element.value) && !isAtTool) frame.requestFocusAt(caret ?? beginning, true)
    // The first reading of a long text would hold up the first keys.
    requestIdleCallback(() => frame.draft())
  }

  /** Whoever uses a template begins with its first question, and whoever edits an entry goes on at its end. */
  const loadStored = (frame: WordFrameCommands, { text, type }: EntryText, isTemplate: boolean) =>
    load(
      frame,
      frame.setupText(text, type === 'html' ? 'html' : 'md'),
      isTemplate ? 'blank' : 'end',
    )

  /** Also after the user has reloaded the frame. */
  async function start(frame: WordFrameCommands): Promise<void> {
    page.value = element.value?.contentDocument ?? undefined
    frame.onEdit(() => void edits.value++)
    // What was typed before the text arrives would be replaced by it.
    frame.configureEditable(false)
    await until(() => font.value !== undefined).toBe(true)
    if (text === null) await loadStored(frame, saved, id === null)
    else await load(frame, frame.setupDraft(text, history))
  }

  /**
   * What would be lost with the frame, and where in it the writer is. What can be undone takes too long to
   * read while someone types.
   */
  function readUnsaved(isLeaving: boolean) {
    if (loaded.value && commands.value && !inserting) {
      if (edits.value > 0) {
        text = commands.value.draft()
        history = isLeaving ? commands.value.editHistory() : null
      }
      caret = commands.value.caret()
    }
    return { text, caret, history, early: early.value }
  }

  watchEffect(() => {
    if (!commands.value || !font.value) return
    configureEditorFrame(commands.value, { theme: theme.current.value, settings, font: font.value })
  })

  useComposition(page)

  // By the time the menu opens, the press has moved the caret, and the state tells of its new place.
  useEventListener(page, 'contextmenu', () =>
    contextMenu.open(['spellchecker', 'edit', 'editorContextmenu'], state),
  )
  useEventListener(page, 'keydown', ({ key, isComposing }: KeyboardEvent) => {
    // In a small window the text may have been scrolled away.
    element.value?.scrollIntoView({ block: 'nearest' })
    // Keys do not leave a frame, and Escape belongs to whichever menu or dialog is on top.
    if (key === 'Escape' && !isComposing)
      window.dispatchEvent(new KeyboardEvent('keydown', { key }))
  })

  const isBlank = () => edits.value === 0 && !saved.text

  // A tool or a dialog has given the focus back to the text, whose chosen words a second press would replace.
  // That of "New Entry" would put an empty line above the first words. Behind others, the next line is soon meant,
  // and at once after one that was ended before the text was there.
  useSecondPress(page, ({ key }, first) => {
    if (isBlank() || !page.value?.getSelection()?.isCollapsed) return SEEN_AFTER_MS
    const isTwice = key === 'Enter' && !(first as Element).matches('textarea')
    return isTwice ? TWICE_WITHIN_MS : 0
  })

  watch(element, (frame) => {
    if (!frame) return
    // Code that restores the focus also gives it to a frame that has it. The text would lose it for a moment, and
    // with it what a dead key or an input method has begun.
    frame.focus = (options) => {
      const within = frame.contentDocument
      const hasFocus = document.activeElement === frame && within?.activeElement !== within?.body
      if (!hasFocus) HTMLElement.prototype.focus.call(frame, options)
    }
  })

  watch(page, (document) => {
    // Code that restores the focus gives it to the frame as a whole, which takes it from the text.
    document?.defaultView?.addEventListener('focus', () => {
      if (document.activeElement === document.body) focus()
    })
    document?.defaultView?.addEventListener('pagehide', () => {
      readUnsaved(true)
      loaded.value = false
      commands.value = undefined
    })
  })

  function typeEarly(): void {
    for (const key of takeKeys()) commands.value?.pressKey(key)
    const end = early.value.length - behindCaret.value
    for (const part of splitAtPastes(early.value.slice(0, end))) {
      if (typeof part !== 'string') commands.value?.paste(part.data)
      else if (part) commands.value?.typeText(isBlank() ? part.replace(/^\n+/, '') : part)
    }
    if (behindCaret.value > 0) {
      const place = commands.value?.caret()
      commands.value?.typeText(early.value.slice(end))
      commands.value?.requestFocusAt(place ?? 'end')
    }
  }

  function insertEarly(): void {
    inserting = true
    try {
      typeEarly()
    } finally {
      inserting = false
    }
    early.value = ''
    if (leavingText.value) commands.value?.pressKey('F6')
    leavingText.value = false
  }

  function focus(): void {
    commands.value?.requestFocus()
  }

  /** For what closes over the editor, unless it was open over something else there. */
  async function resume(): Promise<void> {
    await nextTick()
    if (!isCovered(element.value)) focus()
  }

  /** A text that was not touched stays as it is stored, so that Markdown remains Markdown. */
  async function readContent(postAction: string): Promise<EntryText> {
    if (!dirty.value) return saved
    const text = await new Promise<string>((resolve, reject) => {
      receiveContent = resolve
      const fail = () => reject(new Error('The editor frame is gone'))
      if (!commands.value) return fail()
      // The lock may take it away, or its user reload it, before it answers.
      page.value?.defaultView?.addEventListener('pagehide', fail, { once: true })
      commands.value.content(postAction, 'html').catch(reject)
    })
    return { text, type: 'html' }
  }

  function markSaved(content: EntryText): void {
    saved = content
    text = null
    edits.value = 0
  }

  /** Puts a template in place of the empty document. */
  async function replaceContent(content: EntryText): Promise<void> {
    if (!commands.value) return
    caret = null
    await loadStored(commands.value, content, true)
    edits.value++
  }

  return {
    commands,
    page,
    state,
    loaded,
    edits,
    dirty,
    early,
    readUnsaved,
    insertEarly,
    readContent,
    markSaved,
    replaceContent,
    setEditable: (editable: boolean) => commands.value?.configureEditable(editable),
    focus,
    resume,
  }
}
