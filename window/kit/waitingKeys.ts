import {
  isDeletion,
  isTextKey,
  TEXT_KEYS,
  type EditorFrameCommands,
  type TextKey,
} from '@shared/frames/editor'
import { promiseTimeout } from '@vueuse/core'
import { computed, ref, shallowReactive } from 'vue'
import { entryOpen, savedAhead, screenAwaited } from './typedAhead'

const STOP = 'a[href], button, input, textarea, select, summary, iframe, [tabindex]'
const PRESSED = { Enter: 'a, button', ' ': 'button' }
const LETTERS: Record<string, string> = { Enter: '\n', Tab: '\t' }
/** Held for the key that follows, which knows of them. */
const HELD = ['Shift', 'AltGraph', 'CapsLock']

/** What was pressed before the place was there that it is meant for. */
const waiting = shallowReactive<(KeyboardEvent | 'save')[]>([])
/** Meanwhile, those that come wait behind them. */
export const pressing = ref(false)

export const isAnyWaiting = computed(() => waiting.length > 0 || pressing.value)
export const isSaveWaiting = computed(() => savedAhead.value || waiting.includes('save'))

/** It writes, or leads to where the next words go. */
export const isWritingWaiting = computed(() => {
  const [next] = waiting
  return !!next && next !== 'save' && (isTextKey(next.key) || /^(?:.|Dead|Enter)$/u.test(next.key))
})

/** What they would write, as far as that can be told before. */
export const waitingWords = computed(() => {
  let words = ''
  for (const next of waiting) {
    const key = next === 'save' ? 'Enter' : next.key
    const letter = LETTERS[key] ?? key
    if (key === 'Backspace') words = words.slice(0, -1)
    else if (letter.length === 1) words += letter
  }
  // The keys that lead to the next entry are no lines of it.
  return words.replace(/\s*\n\s*/g, '\n').trim()
})

/**
 * Takes the key from where it was pressed. Shortcuts are for what is there now, and so is Escape, unless it follows
 * keys that wait.
 */
export function letWait(event: KeyboardEvent): void {
  const { key, isTrusted, isComposing, ctrlKey, altKey, metaKey } = event
  if (!isTrusted || isComposing || ctrlKey || altKey || metaKey) return
  if (HELD.includes(key) || (key === 'Escape' && !isAnyWaiting.value)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  waiting.push(event)
}

export function dropWaiting(): void {
  waiting.length = 0
  savedAhead.value = false
}

const canSave = () => screenAwaited.value || entryOpen.value

/** Among the keys that wait may be the one that opens the entry. False when there is none. */
export function pressSave(): boolean {
  if (isAnyWaiting.value) return waiting.push('save') > 0
  savedAhead.value ||= canSave()
  return savedAhead.value
}

/** As Tab does. */
export function goOn(isBackwards: boolean): void {
  const from = document.activeElement ?? document.body
  const side = isBackwards ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING
  const stops = [...document.querySelectorAll<HTMLElement>(STOP)].filter(
    (stop) =>
      stop.tabIndex >= 0 &&
      from.compareDocumentPosition(stop) & side &&
      !stop.matches(':disabled, [inert] *') &&
      stop.checkVisibility({ visibilityProperty: true }),
  )
  stops.at(isBackwards ? -1 : 0)?.focus()
}

/** The browser takes such keys only from the user. */
export function pressTextKey(key: TextKey): void {
  getSelection()?.modify(isDeletion(key) ? 'extend' : 'move', ...TEXT_KEYS[key])
  if (isDeletion(key)) document.execCommand('delete')
}

function writeInEditor({ contentWindow }: HTMLIFrameElement, key: string): void {
  const { commands } = contentWindow as Window & { commands?: EditorFrameCommands }
  const letter = LETTERS[key] ?? key
  if (isTextKey(key)) commands?.pressKey(key)
  else if (letter.length === 1) commands?.typeText(letter)
}

function write(field: Element, key: string): boolean {
  if (isTextKey(key)) pressTextKey(key)
  else if (key.length === 1) document.execCommand('insertText', false, key)
  else if (key === 'Enter' && field.matches('textarea')) document.execCommand('insertLineBreak')
  else return false
  return true
}

/** Does what the browser itself does only for its user. True when that leaves the focus in a text. */
function press(event: KeyboardEvent): boolean {
  const { key, shiftKey } = event
  const target = document.activeElement ?? document.body
  if (target.matches('iframe[data-writing]')) {
    writeInEditor(target as HTMLIFrameElement, key)
    return true
  }
  if (!target.dispatchEvent(new KeyboardEvent('keydown', event))) return false
  if (key === 'Tab') goOn(shiftKey)
  else if (key in PRESSED && target.matches(PRESSED[key as keyof typeof PRESSED]))
    (target as HTMLElement).click()
  else if (target.matches(':read-write')) return write(target, key)
  return false
}

/** In their order, each where the one before has led. */
export async function pressWaiting(): Promise<void> {
  if (pressing.value) return
  pressing.value = true
  while (!savedAhead.value && waiting.length > 0) {
    const [next, ...others] = waiting.splice(0)
    if (next === 'save') savedAhead.value = canSave()
    const isWritten = next === 'save' || press(next!)
    // The button that saves may have been pressed by it.
    waiting.push(...others)
    // What it opens takes the focus. Between two letters, their field could give way to another.
    if (!isWritten) await promiseTimeout(0)
  }
  pressing.value = false
}

/** Whatever keeps a place or a text from being there, neither the save nor the keys wait for it for good. */
export function endWaiting(): void {
  if (savedAhead.value) savedAhead.value = false
  else waiting.splice(0, waiting.indexOf('save'))
  void pressWaiting()
}
