/*
 * Keeps the state of a window in public fields: the setters write them, the getters answer from
 * them, and a test may change them directly, for instance `pointer` or `edited`. Only `close`
 * calls back to the host, through the window's options and the function given to the constructor.
 */
import type { AppWindow, Point, TitleBarOverlay, WindowOptions } from '../window'

/** A window that only remembers what was done to it. */
export class MemoryWindow implements AppWindow {
  readonly posted: [channel: string, payload: unknown][] = []
  readonly replacements: string[] = []
  visible = false
  focused = false
  closed = false
  closable = true
  edited = false
  flashing = false
  devToolsOpen = false
  surfacesClosed = false
  selectionsCleared = 0
  overlay: TitleBarOverlay | null = null
  pointer: Point | null = null
  /**
   * One value holds the whole placement, so maximising, minimising and then restoring ends at
   * "normal", not "maximized".
   */
  placement: 'normal' | 'minimized' | 'maximized' = 'normal'

  constructor(
    readonly options: WindowOptions,
    private readonly afterClose: () => void,
  ) {}

  post = (channel: string, payload: unknown) => void this.posted.push([channel, payload])
  show = () => void (this.visible = true)
  focus = () => void (this.focused = true)
  minimize = () => void (this.placement = 'minimized')
  maximize = () => void (this.placement = 'maximized')
  restore = () => void (this.placement = 'normal')
  state = async () => this.placement
  setClosable = (closable: boolean) => void (this.closable = closable)
  isDocumentEdited = () => this.edited
  setDocumentEdited = (edited: boolean) => void (this.edited = edited)
  flashFrame = (flashing: boolean) => void (this.flashing = flashing)
  setTitleBarOverlay = (overlay: TitleBarOverlay) => void (this.overlay = overlay)
  cursorPoint = async () => this.pointer
  replaceMisspelling = (word: string) => void this.replacements.push(word)
  closeSurfaces = () => void (this.surfacesClosed = true)
  clearSelection = () => void this.selectionsCleared++
  toggleDevTools = () => void (this.devToolsOpen = !this.devToolsOpen)

  close(): void {
    // A refusal leaves `closed` false and skips both closing callbacks.
    if (!this.closable) return this.options.onCloseRefused()
    // Set before the callbacks, so that they already see a closed window. The window's own
    // `onClosed` then comes ahead of the platform-wide event.
    this.closed = true
    this.options.onClosed()
    this.afterClose()
  }
}
