import type { TextKey } from '@shared/frames/editor'
import { ref } from 'vue'

/** What is typed between the request for the editor and the time when its frame can take it. */
export const typedAhead = ref('')

/** How much of it stands behind the caret, which an arrow may have led back. */
export const behindCaret = ref(0)

/** F6 came last, so the next Tab leads out of the text, whichever field or frame takes it. */
export const leavingText = ref(false)

/** That Tab came before there were tools to lead to. */
export const leftText = ref(false)

/** Until the editor's screen has a field for it, the page has one. */
export const screenAwaited = ref(false)

/** An editor is there whose entry can be saved. */
export const entryOpen = ref(false)

/** The key that saves was pressed. Those that follow it wait until its entry has closed, or stays. */
export const savedAhead = ref(false)

/** The last entry was saved while its text had the focus, and its writer may go on without looking. */
export const savedInText = ref(false)

/** What was pasted among it. Its plain text stands in the field until the editor can take it. */
export interface PastedAhead {
  at: number
  text: string
  /** By clipboard type. */
  data: Record<string, string>
}

let pastes: PastedAhead[] = []

/** What was dropped or pasted as files. */
let files: File[] = []

/** What was pressed before any of it, and is meant for the words that are already written. */
let keys: TextKey[] = []

export function awaitEditor(typed = '', pressed: TextKey[] = []): void {
  typedAhead.value = typed
  behindCaret.value = 0
  leavingText.value = false
  leftText.value = false
  screenAwaited.value = true
  savedAhead.value = false
  pastes = []
  files = []
  keys = pressed
}

export function noteFiles(added: File[]): void {
  files.push(...added)
}

export function takeFiles(): File[] {
  const taken = files
  files = []
  return taken
}

export function noteKey(key: TextKey): void {
  keys.push(key)
}

export function takeKeys(): TextKey[] {
  const taken = keys
  keys = []
  return taken
}

export function notePaste(paste: PastedAhead): void {
  pastes.push(paste)
}

/** The text in its order, as what was typed and what was pasted. A paste that was changed since counts as typed. */
export function splitAtPastes(text: string): (string | PastedAhead)[] {
  const parts: (string | PastedAhead)[] = []
  let end = 0
  for (const paste of pastes) {
    if (paste.at < end || !text.startsWith(paste.text, paste.at)) continue
    parts.push(text.slice(end, paste.at), paste)
    end = paste.at + paste.text.length
  }
  pastes = []
  return [...parts, text.slice(end)]
}
