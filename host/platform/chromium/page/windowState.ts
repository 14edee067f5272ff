import type { Point } from '../../window'
import type { PageState } from '../protocol'
import { acceleratorOf } from './accelerator'
import { post } from './post'

const OUTSIDE: Point = { x: -1, y: -1 }
const FOCUS_CHECK_MS = 1000
const LONGEST_WAIT_MS = 1000

/** Resolves once the page has dealt with the keys and clicks that it had been sent. */
export function inputHandled(): Promise<void> {
  return new Promise((resolve) =>
    requestIdleCallback(() => resolve(), { timeout: LONGEST_WAIT_MS }),
  )
}

/**
 * Where the frame that had the focus went while the window was away, the browser denies that the page has it, though
 * its field takes the keys. Another frame that has it for a moment puts that right.
 */
export function regainFocus(): boolean {
  const field = document.activeElement
  if (!document.hasFocus() && field instanceof HTMLElement && field.matches(':focus')) {
    const frame = document.createElement('iframe')
    document.body.append(frame)
    frame.focus()
    frame.remove()
    field.focus()
  }
  return document.hasFocus()
}

function* documentsUnder(root: Document): Generator<Document> {
  yield root
  for (const { contentDocument } of root.querySelectorAll('iframe')) {
    if (contentDocument) yield* documentsUnder(contentDocument)
  }
}

/**
 * The application only ever reloads: its pages change within the document. Whatever else would
 * replace it, such as a link in a frame, also one to an own address, is refused.
 */
function guardDocument(): void {
  let reloadsItself = false
  // Closing overtakes the keys before it, so the host asks again once they are here. The browser
  // raises the window for that question, and a reload by the lock must not do so: its user is
  // writing elsewhere.
  addEventListener('beforeunload', (event) => {
    if (!reloadsItself) event.preventDefault()
    reloadsItself = false
  })
  window.navigation.addEventListener('navigate', (event) => {
    const { destination, navigationType, downloadRequest, userInitiated } = event
    reloadsItself = navigationType === 'reload'
    if (destination.sameDocument || reloadsItself || downloadRequest !== null) return
    event.preventDefault()
    const isOutside = !destination.url.startsWith(`${location.origin}/`)
    if (userInitiated && isOutside) void post({ type: 'openLink', url: destination.url })
  })
}

/** What a native window would know by itself: focus, pointer, size and shortcuts. */
export function createWindowState(onFocusLost: () => void) {
  let state: PageState = { spellcheck: true, shortcuts: [], titleBarColor: null }
  let pointer: Point | null = null
  let focused: boolean | null = null
  let hasBrowserMenu = false
  const themeColor = Object.assign(document.createElement('meta'), { name: 'theme-color' })

  function onFocusChange(): void {
    // Focus that moves into a frame blurs the top window, so look once it has arrived.
    setTimeout(() => {
      if (document.hasFocus() === focused) return
      focused = document.hasFocus()
      if (!focused) {
        hasBrowserMenu = false
        onFocusLost()
      }
      void post({ type: 'focus', focused })
    })
  }

  /** The host has heard of the focus from the print preview since. */
  function onPrinted(): void {
    focused = null
    onFocusChange()
  }

  function onDocument({ documentElement }: Document): void {
    if (documentElement) documentElement.spellcheck = state.spellcheck
  }

  function update(next: PageState): void {
    state = next
    for (const each of documentsUnder(document)) onDocument(each)
    if (state.titleBarColor === null) return
    themeColor.content = state.titleBarColor
    document.head?.append(themeColor)
  }

  function takeShortcut(event: Event): boolean {
    if (event.type !== 'keydown') return false
    const accelerator = acceleratorOf(event as KeyboardEvent)
    if (!state.shortcuts.includes(accelerator)) return false
    // What the window does at once keeps the next keys from coming before it.
    const isLeft = dispatchEvent(new Event(accelerator, { cancelable: true }))
    if (isLeft) void post({ type: 'shortcut', accelerator })
    return true
  }

  addEventListener('DOMContentLoaded', onFocusChange)
  // A frame of another origin does not tell when it loses the focus.
  setInterval(onFocusChange, FOCUS_CHECK_MS)
  addEventListener('resize', () => void post({ type: 'resize' }))
  addEventListener('visibilitychange', () => {
    void post({ type: 'visibility', visible: document.visibilityState === 'visible' })
  })
  addEventListener('mouseout', (event) => {
    if (!event.relatedTarget) pointer = OUTSIDE
  })
  guardDocument()

  return {
    update,
    takeShortcut,
    pointer: () => pointer,
    hasBrowserMenu: () => hasBrowserMenu,
    observer: {
      onFocusChange,
      onPrinted,
      onDocument,
      onBrowserMenu: (isOpen: boolean) => void (hasBrowserMenu = isOpen),
      onLink: (url: string) => void post({ type: 'openLink', url }),
      onPointer: (point: Point) => void (pointer = point),
    },
  }
}
