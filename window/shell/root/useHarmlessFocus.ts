import { useEventListener, useMutationObserver } from '@vueuse/core'
import { firstField } from '@window/kit/dialogs/firstField'
import { isCovered } from '@window/kit/dialogs/isCovered'
import { CHOOSER } from '@window/editor/frame/typingBeside'
import { focusFirst } from '@window/kit/forms/focused'
import { isWord } from '@window/kit/nextKeys'
import { SEEN_AFTER_MS, TWICE_WITHIN_MS, useSecondPress } from '@window/kit/secondPress'
import { savedInText, screenAwaited } from '@window/kit/typedAhead'
import { goOn } from '@window/kit/waitingKeys'
import { nextTick } from 'vue'

const UNUSABLE = '[aria-disabled="true"], button[aria-busy="true"]'
/** Not a field to copy from: it copies as soon as it has the focus. */
const TEXT = ':read-write'
/** What a screen names as the place where its user writes. */
const MESSAGE = 'textarea[data-writing], [data-writing] input'
const WRITING = `iframe[data-writing], ${MESSAGE}`
/** Where Enter sends what is written, or what is there before anything is. */
const SENDING = '[data-sending]'
/** Enter does nothing there. The kit's lists pass the focus to a row, so what is around them takes it. */
const HOLDER =
  ':is(ul, ol, section, article, header, nav, [role="list"], [role="group"], [role="listbox"], :has(> .v-list)):not(.v-list)'
/** A field that takes the keys only until another one can. */
const PASSING = '[data-passing]'
/** For what is left of a page: its entries. */
const PAGE = ['main [role="listbox"]', 'main']
const LAYER = '.v-overlay__content'
const OPEN_LAYER = `:is(.v-dialog, .v-menu).v-overlay--active > ${LAYER}`
const DIALOG = `.v-dialog > ${LAYER}`
const MENU = `.v-menu > ${LAYER}`
const OPENING = '.v-dialog, .v-menu'
/** The button of an open menu, and the keys that lead from it into the menu. */
const OPENER = '[aria-haspopup="menu"][aria-expanded="true"]'
const CHOOSING = ['ArrowDown', 'ArrowUp']

const layerOf = (element: Element) => element.closest(LAYER) ?? document.body
/** `depth` 1 asks for the one beneath. */
const topLayer = (depth = 0) =>
  [...document.querySelectorAll(OPEN_LAYER)].at(-1 - depth) ?? document.body

/** Until the frame of a text has loaded, the field in its place. */
function writingIn(layer: Element): Element | null {
  const text = layer.querySelector(WRITING)
  return (text?.matches('iframe') && document.querySelector(PASSING)) || text
}

const takesFocus = (element?: Element | null): element is HTMLElement =>
  element instanceof HTMLElement &&
  element.isConnected &&
  !element.closest('[inert]') &&
  !element.matches(':disabled') &&
  element.checkVisibility({ visibilityProperty: true })

const isLost = (element: Element | null) =>
  !element || element === document.body || element.closest('[inert]') !== null

const isClosing = ({ type, target }: MutationRecord) =>
  type === 'attributes' && (target as HTMLElement).inert

/** Also one that is asked for again while it closes. */
const isOpening = ({ type, target, addedNodes }: MutationRecord) =>
  type === 'attributes'
    ? !(target as HTMLElement).inert
    : [...addedNodes].some((node) => node instanceof Element && node.matches(OPENING))

/** A list or a page takes the focus only from here, and only until it moves on. */
function rest(holder?: HTMLElement): void {
  if (!holder) return
  if (!holder.hasAttribute('tabindex')) {
    holder.tabIndex = -1
    holder.addEventListener('blur', () => holder.removeAttribute('tabindex'), { once: true })
  }
  holder.focus({ preventScroll: true })
}

/** Past everything that comes before it. */
export function goToPage(): void {
  rest(PAGE.map((selector) => document.querySelector(selector)).find(takesFocus))
}

/**
 * The focus never lands on something that acts, where the next Enter would do what nobody chose.
 * What cannot be used for a while says so by `aria-disabled`, and keeps it. When what had the focus
 * is removed, what held that takes it; when a menu or dialog closes, the text that was being written, or
 * in a dialog what opened the other, and then a second press is dropped.
 */
export function useHarmlessFocus(): void {
  /** For each dialog, menu and the page: the text that had the focus last, and what lies around it. */
  const places = new WeakMap<Element, WeakRef<Element>[]>()
  /** What had it last there, and what has it back from a dialog. */
  const focused = new WeakMap<Element, WeakRef<Element>>()
  let opener: WeakRef<Element> | undefined
  let lastLayer: WeakRef<Element> | undefined
  /** What took it from an entry whose writer may not have noticed yet that it has closed. */
  let afterEntry: Element | null = null

  function remember({ target, relatedTarget }: FocusEvent): void {
    afterEntry = null
    if (!(target instanceof Element) || target.matches(PASSING)) return
    // The kit gives it to a dialog that is all there, though another has opened over it meanwhile.
    if (target.matches(LAYER) && isCovered(target)) return (relatedTarget as HTMLElement)?.focus()
    const layer = layerOf(target)
    const place: WeakRef<Element>[] = []
    for (let at: Element | null = target; at && at !== layer; at = at.parentElement) {
      if (at.matches(HOLDER) || (at === target && at.matches(TEXT))) place.push(new WeakRef(at))
    }
    places.set(layer, place)
    // On the way from a button into its menu, Tab passes what comes after the button.
    const top = topLayer()
    if (top === layer || !top.matches(MENU)) focused.set(layer, new WeakRef(target))
    lastLayer = new WeakRef(layer)
  }

  const placeIn = (layer: Element) => places.get(layer)?.map((element) => element.deref()) ?? []

  function restIn(layer: Element): void {
    const page = PAGE.map((selector) => layer.querySelector(selector))
    const holders = [...placeIn(layer), ...page, layer].filter((element) => !element?.matches(TEXT))
    rest(holders.find(takesFocus))
  }

  function recover(layer: Element, writing: Element | null): void {
    const place = placeIn(layer)
    // Once nothing is left of a list either, the next keys are meant for the text.
    const next = place.some(takesFocus) ? writing : writingIn(layer)
    const text = [place.find((element) => element?.matches(TEXT)), next].find(takesFocus)
    if (text) text.focus({ preventScroll: true })
    else restIn(layer)
  }

  /** Where another dialog or a menu has closed. Beside the drawer, what opened it would begin the next entry. */
  function resume(layer: Element): void {
    const writing = writingIn(layer)
    // The next line of the entry would be sent as a message.
    if (writing && savedInText.value) {
      savedInText.value = false
      restIn(layer)
      afterEntry = document.activeElement
      return
    }
    const last = focused.get(layer)
    const control = last?.deref()
    const isHarmless = layer.matches(DIALOG) || control?.closest('nav')
    if (writing || !isHarmless || !takesFocus(control)) return recover(layer, writing)
    opener = last
    control.focus({ preventScroll: true })
  }

  function onClosed(): void {
    const { activeElement } = document
    const layer = topLayer()
    const writing = writingIn(layer)
    // The kit gives the focus to the button that opened a menu.
    const atOpener = activeElement?.matches('[aria-haspopup]:not([aria-expanded="true"])')
    if (isLost(activeElement) || (writing && atOpener)) resume(layer)
  }

  /** The kit waits for the end of the animation, and until then the keys would act on what lies beneath. */
  function onOpened(): void {
    const layer = topLayer()
    const isDialog = layer instanceof HTMLElement && layer.matches(DIALOG)
    if (layer.contains(document.activeElement)) return
    if (isDialog) return layer.focus({ preventScroll: true })
    focusFirst(layer)
  }

  useEventListener(document, 'focusin', remember)

  useEventListener(document, 'focusout', async ({ target, relatedTarget }) => {
    if (relatedTarget || !(target instanceof Element)) return
    await nextTick()
    if (!isLost(document.activeElement) || takesFocus(target)) return
    const layer = topLayer()
    if (layer === lastLayer?.deref()) recover(layer, null)
    else resume(layer)
  })

  // A press beside a menu closes it only later. If it takes no focus, the next keys are already meant for
  // the text.
  useEventListener(document, 'mousedown', ({ target, defaultPrevented }) => {
    const layer = topLayer()
    if (!defaultPrevented || !layer.matches(MENU) || layer.contains(target as Node)) return
    const beneath = topLayer(1)
    const writing = writingIn(beneath)
    if (writing) recover(beneath, writing)
  })

  // Words typed, pasted or deleted on a button, on what is read, or nowhere are meant for the message. A press by
  // key keeps the focus on its button until then, for the next one.
  useEventListener(document, 'keydown', (event) => {
    // The page that comes has its own message.
    if (!isWord(event) || screenAwaited.value || event.target === afterEntry) return
    const layer = topLayer()
    const messages = layer.querySelectorAll<HTMLInputElement>(MESSAGE)
    const message = [...messages].find(takesFocus)
    // A form that a second Enter would send has the focus as a whole, until something is typed.
    const field = message ?? (event.target === layer && firstField(layer))
    if (field) field.focus()
    // What was chosen there does not show, and the first letter would take its place.
    if (message?.closest(SENDING))
      message.setSelectionRange(message.selectionEnd, message.selectionEnd)
  })

  // A press on a button beside the message leaves the keys to it. The menu that has opened takes those that
  // choose in it: the last of them, Enter, would send a half-written message.
  useEventListener(
    window,
    'keydown',
    (event) => {
      if (!CHOOSING.includes(event.key) || !(event.target as Element).matches?.(MESSAGE)) return
      const opener = document.querySelector<HTMLElement>(OPENER)
      if (!opener || event.isComposing) return
      event.preventDefault()
      event.stopImmediatePropagation()
      opener.focus()
      opener.dispatchEvent(new KeyboardEvent('keydown', event))
    },
    { capture: true },
  )

  // A closed dialog gives the focus to a message that may be half written, or to what would open it again, and a
  // form that opens, to a name that it proposes. What opened the lock or the editor adds no line to the text that comes,
  // but once the editor is there, its writer soon means the next line.
  useSecondPress(window, ({ key, target }, first) => {
    const sending = (target as Element).closest(SENDING)
    const isSent = !!sending && !sending.contains(first as Node)
    const isWritten = key === 'Enter' && (isSent || (target as Element).matches(PASSING))
    const isChosen = key === ' ' && (target as Element).matches(CHOOSER)
    if (isWritten || isChosen || target === opener?.deref()) return SEEN_AFTER_MS
    const isLine = key === 'Enter' && (target as Element).matches('textarea')
    return isLine && !(first as Element).matches('textarea') ? TWICE_WITHIN_MS : 0
  })

  // The kit turns round at the first control of a dialog. A list that has the focus may lie before it, from where
  // Shift+Tab would lead out.
  useEventListener(
    document,
    'keydown',
    ({ key, shiftKey, target }) => {
      const isResting = (target as Element).matches(`${DIALOG} ${HOLDER}[tabindex="-1"]`)
      if (key === 'Tab' && shiftKey && isResting) goOn(false)
    },
    { capture: true },
  )

  // Ctrl+Z would undo in the field that was typed in last, and go there, even behind a dialog.
  useEventListener(document, 'beforeinput', (event) => {
    const isUndone = event.inputType.startsWith('history')
    if (isUndone && event.target !== document.activeElement) event.preventDefault()
  })

  // On a switch, it would send the form as it stands, with the switch as it was.
  useEventListener(document, 'keydown', (event) => {
    const isSwitch = (event.target as Element).matches('form [type="checkbox"]')
    if (isSwitch && event.key === 'Enter') event.preventDefault()
  })

  // What closes still has the focus, and swallows the keys, until the next picture.
  useMutationObserver(
    document.body,
    (changes) => {
      if (changes.some(isClosing)) onClosed()
      if (changes.some(isOpening)) onOpened()
    },
    { subtree: true, childList: true, attributeFilter: ['inert'] },
  )

  useEventListener(
    window,
    'click',
    (event) => {
      if (!(event.target as Element).closest?.(UNUSABLE)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true },
  )
}
