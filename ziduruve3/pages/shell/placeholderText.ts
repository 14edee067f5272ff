/*
 * Parses placeholder texts and stores them by style. A piece that doesn't have the form of a
 * button stays literal text.
 */
import type { PlaceholderElement, PlaceholderStorage } from '../../setup/base/placeholder'

function decodeSvg(base64: string): string | undefined {
  try {
    // atob yields one character per byte, so the bytes are decoded once more as UTF-8 to keep
    // letters beyond ASCII whole.
    return new TextDecoder().decode(Uint8Array.from(atob(base64), (byte) => byte.charCodeAt(0)))
  } catch {
    // A button without its picture still works.
    return undefined
  }
}

function elementOf(piece: string): PlaceholderElement {
  if (!piece.startsWith('<') || !piece.endsWith('>')) return piece
  const [id = '', text, svg, ...rest] = piece.replace(/[<>]/g, '').split('|')
  if (text === undefined || rest.length > 0) return piece
  return svg === undefined ? { id, text } : { id, text, svg: decodeSvg(svg) }
}

/** Splits a text into literal parts and buttons, written `[id|label]` or `[id|label|base64 SVG]`. */
export function parsePlaceholder(text: string): PlaceholderElement[] {
  // The added angle brackets mark what stood in square ones after the split: "a [id|Label]." gives
  // "a ", "<id|Label>" and ".".
  const pieces = text.replaceAll('[', '[<').replaceAll(']', '>]').split(/[[\]]/)
  return pieces.filter(Boolean).map(elementOf)
}

export function handlePlaceholder(storage: PlaceholderStorage, style: string, text: string): void {
  // An unknown style is stored as empty, and the texts stored earlier stay.
  storage.style = style === 'plain' || style === 'button' ? style : ''
  if (style === 'plain') storage.plain = { text }
  if (style === 'button') storage.button = { elements: parsePlaceholder(text) }
}
