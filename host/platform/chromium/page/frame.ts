import type { Point } from '../../window'
import { acceleratorOf } from './accelerator'

/** Events do not cross frames, so each frame reports to the top page. */
export interface FrameObserver {
  onPointer(point: Point): void
  onFocusChange(): void
  onPrinted(): void
  onBrowserMenu(isOpen: boolean): void
  onDocument(document: Document): void
  /** A link that leads out of the application was followed. */
  onLink(url: string): void
  /** True when the event was meant for the desktop layer and the page must not see it. */
  onInput(event: Event): boolean
}

const INPUT_EVENTS = ['keydown', 'pointerdown', 'mousedown', 'mouseup', 'click', 'wheel']

function inTopPage({ clientX, clientY }: MouseEvent): Point {
  const point = { x: clientX, y: clientY }
  let frame = window.frameElement
  while (frame) {
    const { left, top } = frame.getBoundingClientRect()
    point.x += left
    point.y += top
    frame = frame.ownerDocument.defaultView?.frameElement ?? null
  }
  return point
}

/** New windows and tabs, the history, downloads, bookmarks, files, and the clearing of all data. */
const OPENS_WINDOW = /^(CommandOrControl\+([NTHJO]|Shift\+([NTOA]|DELETE))|Alt\+Shift\+P)$/

/** Keys by which a date or a time opens the browser's calendar or clock, which keeps all others from the page. */
function opensCalendar({ target, key, altKey }: KeyboardEvent): boolean {
  if (!(target as Element).matches?.('[type=date], [type=time]')) return false
  return key === ' ' || key === 'F4' || (altKey && key === 'ArrowDown')
}

/**
 * All are answered with a surface of the browser's own. The host could not close it in time, and what
 * is typed meanwhile would go there.
 */
function isBrowserKey(event: KeyboardEvent): boolean {
  // Some keyboards have a key of its own for reloading.
  if (event.key === 'BrowserRefresh') return true
  // Help, the find bar, and a question about caret browsing: all take what is being written.
  if (/^F[137]$/.test(event.key)) return true
  if (opensCalendar(event)) return true
  const keys = acceleratorOf(event)
  if (OPENS_WINDOW.test(keys)) return true
  // The page's source, in a window that shows for a moment. A text is underlined by these keys.
  if (keys === 'CommandOrControl+U') return !(event.target as HTMLElement).isContentEditable
  // The task manager could end the window. The others find and print what is on the screen.
  return /^(Shift\+ESCAPE|CommandOrControl\+(F|G|Shift\+G|P|Shift\+P))$/.test(keys)
}

/** The shortcuts that the host may hold, and those of the developer tools. */
const HOST_KEYS = /^((CommandOrControl\+|Shift\+)?F5|F12|CommandOrControl\+([RS]|Shift\+[RIJC]))$/

/**
 * For a frame of another origin, from which no key reaches the top page. The page's menu cannot open there, and the
 * browser's would offer to save, print and reload.
 */
export function refuseBrowserFunctions(): void {
  const isRefused = (event: KeyboardEvent) =>
    isBrowserKey(event) || HOST_KEYS.test(acceleratorOf(event))
  addEventListener('keydown', (event) => isRefused(event) && event.preventDefault(), true)
  addEventListener('contextmenu', (event) => event.preventDefault(), true)
}

export function watchFrame(observer: FrameObserver): void {
  const trackPointer = (event: MouseEvent) => observer.onPointer(inTopPage(event))
  addEventListener('mousemove', trackPointer, true)
  addEventListener('contextmenu', trackPointer, true)
  addEventListener('focus', observer.onFocusChange)
  addEventListener('blur', observer.onFocusChange)
  addEventListener('afterprint', observer.onPrinted)
  addEventListener('DOMContentLoaded', () => observer.onDocument(document))

  // With Shift, a text gets the browser's menu in place of the page's: only it knows the spelling
  // suggestions. Anywhere else it would offer to save, print and translate the page, and in a
  // passcode to open the browser's own windows over the lock.
  const wantsSpelling = ({ shiftKey, target }: MouseEvent) =>
    shiftKey &&
    target instanceof HTMLElement &&
    target.spellcheck &&
    target.matches(':read-write:not([type=password])')
  const leaveToBrowser = (event: MouseEvent) => {
    // Several words have no suggestions. The menu would search the web for them, and print.
    if (!wantsSpelling(event) || /\S\s+\S/.test(String(getSelection()))) return
    event.stopImmediatePropagation()
    observer.onBrowserMenu(true)
  }
  addEventListener('contextmenu', leaveToBrowser, true)
  // It takes all that is pressed while it is open.
  for (const type of ['pointerdown', 'keydown']) {
    addEventListener(type, () => observer.onBrowserMenu(false), true)
  }
  // Otherwise the press would select all from the caret to the mouse, which hides the suggestions and
  // gives that text to the next key.
  addEventListener(
    'mousedown',
    (e) => e.button === 2 && wantsSpelling(e) && e.preventDefault(),
    true,
  )
  addEventListener('contextmenu', (event) => event.preventDefault())

  addEventListener('keydown', (event) => isBrowserKey(event) && event.preventDefault(), true)

  // However it is clicked, the browser would first ask for the page itself, and so use up a link that works once.
  for (const type of ['click', 'auxclick'] as const) {
    addEventListener(type, (event) => {
      const link =
        event.target instanceof Element && event.target.closest('a[target=_blank]:any-link')
      if (!link || event.defaultPrevented || event.button > 1) return
      event.preventDefault()
      const { href } = link as HTMLAnchorElement | SVGAElement
      observer.onLink(typeof href === 'string' ? href : href.baseVal)
    })
  }

  // The browser would open a page for each file that nothing takes.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      const { dataTransfer, defaultPrevented } = event
      if (defaultPrevented || !dataTransfer?.types.includes('Files')) return
      event.preventDefault()
      dataTransfer.dropEffect = 'none'
    })
  }

  for (const type of INPUT_EVENTS) {
    const intercept = (event: Event) => {
      if (!observer.onInput(event)) return
      event.stopImmediatePropagation()
      // Cancelling `pointerdown` would hide the `mousedown` whose cancelling keeps the selection.
      if (type !== 'wheel' && type !== 'pointerdown') event.preventDefault()
    }
    addEventListener(type, intercept, { capture: true, passive: type === 'wheel' })
  }
}
