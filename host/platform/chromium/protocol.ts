// What the host and the script it puts into the page say to each other.
import type { Point } from '../window'

/** The DevTools binding through which the page posts a `PageMessage`. */
export const BINDING = 'ridevaPost'

/** What each part of a long message begins with; a whole message begins with a brace. */
export const PART = { first: '*', more: '+', last: '=' }

/** The global symbol of the function by which the host calls the top page's `PageAgent`. */
export const AGENT_KEY = 'rideva.agent'

export type PageMessage =
  | { type: 'invoke'; id: number; channel: string; argument: unknown }
  | { type: 'pathForFile'; id: number }
  | { type: 'send'; signal: string; payload: unknown }
  | { type: 'openLink'; url: string }
  | { type: 'focus'; focused: boolean }
  | { type: 'visibility'; visible: boolean }
  | { type: 'shortcut'; accelerator: string }
  | { type: 'loaded' | 'resize' }

export interface PageState {
  spellcheck: boolean
  shortcuts: string[]
  titleBarColor: string | null
}

export interface DrawnMenuItem {
  id: number
  label: string
  separator: boolean
  enabled: boolean
  checked?: boolean
  submenu?: DrawnMenuItem[]
}

export interface PageAgent {
  settle(id: number, outcome: { result: unknown } | { error: string }): void
  deliver(channel: string, payload: unknown): void
  update(state: PageState): void
  pointer(): Point | null
  inputHandled(): Promise<void>
  /** A still picture of a drawing, unless it takes too long. Both are `data:` addresses. */
  stillPicture(address: string): Promise<string | undefined>
  /** Whether the browser shows its own menu over the page. */
  hasBrowserMenu(): boolean
  hasFocus(): boolean
  regainFocus(): boolean
  selectBlankAtHostKey(): void
  /** The `File` of a "pathForFile" request. */
  fileOf(id: number): unknown
  showMenu(items: DrawnMenuItem[]): Promise<number | null>
  closeMenu(): void
  chooseFiles(accept: string, multiple: boolean): Promise<string[]>
  askForPath(title: string, suggestion: string): Promise<string | null>
  closeDialog(): void
}
