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
  | { type: 'shortcut'; accelerator: string }
  | { type: 'loaded' | 'resize' }

export interface PageState {
  closable: boolean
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
  /** The `File` of a "pathForFile" request. */
  fileOf(id: number): unknown
  showMenu(items: DrawnMenuItem[]): Promise<number | null>
  chooseFiles(accept: string, multiple: boolean): Promise<string[]>
  askForPath(title: string, suggestion: string): Promise<string | null>
  closeDialog(): void
}

interface Base64 {
  encode(bytes: Uint8Array): string
  decode(text: string): Uint8Array
}

/** JSON that also carries dates and bytes; the latter arrive as a `Uint8Array`. */
export function createCodec(base64: Base64) {
  function replacer(this: Record<string, unknown>, key: string, value: unknown): unknown {
    // `value` has already been through its own `toJSON`.
    const original = this[key]
    if (original instanceof Date) return { $date: String(original.getTime()) }
    if (original instanceof ArrayBuffer) return { $bytes: base64.encode(new Uint8Array(original)) }
    if (!ArrayBuffer.isView(original)) return value
    const { buffer, byteOffset, byteLength } = original
    return { $bytes: base64.encode(new Uint8Array(buffer, byteOffset, byteLength)) }
  }

  function reviver(_key: string, value: { $bytes?: unknown; $date?: unknown } | null): unknown {
    if (typeof value?.$date === 'string') return new Date(Number(value.$date))
    return typeof value?.$bytes === 'string' ? base64.decode(value.$bytes) : value
  }

  return {
    encode: (value: unknown): string => JSON.stringify(value, replacer),
    decode: (text: string): unknown => JSON.parse(text, text.includes('{"$') ? reviver : undefined),
  }
}
