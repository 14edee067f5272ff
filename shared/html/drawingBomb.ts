import { isEndlessInText } from './endlessPicture'

declare const atob: (text: string) => string

/** In characters of markup. Charts repeat the drawings of their letters, which is far less. */
const MOST_REPEATED = 5_000_000

const DATA_ADDRESS = /data:image\/[^,]*/i
const REFERENCE = /#([^\s"')]+)/g
const ID = /\sid\s*=\s*["']([^"']*)/

/** An element with an id, and all within it that has none of its own. */
interface Part {
  length: number
  /** By their ids, what it shows or encloses. */
  shown: { id: string; times: number }[]
}

/** These are drawn at every point of a line, or of all lines of a group. A point takes four characters. */
const MARKER = /marker(?:-mid)?[\s=:"']*url\([\s"']*#([^\s"')]+)/gi
const POINT_LENGTH = 4

const DASHES = /stroke-dasharray\s*[=:]\s*["']?([^;"'}]*)/gi
const SHAPE = /^(?:[\w-]+:)?(?:path|line|rect|circle|ellipse|polyline|polygon|text)[\s/>]/i
const GEOMETRY = /\s(d|points|r[xy]?|[xy][12]?|width|height|pathLength)\s*=\s*["']([^"']*)/gi
const NUMBER = /-?(?:\d+\.?|\.)\d*(?:e[+-]?\d+)?/gi

const numbersIn = (text: string) => (text.match(NUMBER) ?? []).map(Number).filter(Number.isFinite)

/** The shortest dash that is asked for, undefined where the text says nothing of any. */
function dashIn(text: string): number | undefined {
  let shortest: number | undefined
  for (const [, lengths = ''] of text.matchAll(DASHES)) {
    const numbers = numbersIn(lengths)
    const whole = numbers.reduce((sum, each) => sum + Math.abs(each), 0)
    shortest = Math.min(shortest ?? Infinity, whole ? whole / numbers.length : Infinity)
  }
  return shortest
}

/** About as long as the line that is drawn around a shape. */
function outlineOf(tag: string): number {
  let outline = 0
  for (const [, name = '', value = ''] of tag.matchAll(GEOMETRY)) {
    const numbers = numbersIn(value)
    // The steps of a path are given as such, or as the places to which they lead.
    const areSteps = /[a-df-zHV]/.test(value)
    const length = numbers.reduce(
      (sum, each, at) => sum + Math.abs(areSteps ? each : each - (numbers[at - 2] ?? 0)),
      0,
    )
    outline += /^r/i.test(name) ? 2 * Math.PI * length : length
  }
  return outline
}

/** Browsers draw a line whole that would have more. */
const MOST_DASHES = 1_000_000
/** In characters of markup that take as long. */
const [DASH_COST, SPREAD_COST] = [2, 1000]

/** What some characters can ask for without any repetition: the dashes of a line, or the spread of a filter. */
function hiddenLength(tag: string, dash: number): number {
  if (SHAPE.test(tag)) {
    return dash < Infinity ? DASH_COST * Math.min(outlineOf(tag) / dash, MOST_DASHES) : 0
  }
  const [, radius = ''] =
    /^(?:[\w-]+:)?feMorphology\s[^>]*?radius\s*=\s*["']([^"']*)/i.exec(tag) ?? []
  return SPREAD_COST * Math.max(0, numbersIn(radius)[0] ?? 0)
}

/** The dashes that these name are drawn elsewhere. */
const STYLE = /^(?:!|(?:[\w-]+:)?(?:style|use)[\s>])/i

/** It looks at each piece between two "<", which no value of an attribute can hold. */
function partsOf(svg: string): Map<string, Part> {
  const pieces = svg.split('<')
  const root: Part = { length: 0, shown: [] }
  const parts = new Map([['', root]])
  const open = [root]
  const dashes = [dashIn(pieces.filter((piece) => STYLE.test(piece)).join('')) ?? Infinity]
  for (const piece of pieces) {
    const part = open.at(-1) ?? root
    if (piece.startsWith('/')) {
      open.pop()
      dashes.pop()
      continue
    }
    const tag = /^[^\s/>]*(?:"[^"]*"|'[^']*'|[^"'>])*/.exec(piece)?.[0] ?? ''
    const id = ID.exec(tag)?.[1]
    const own = id ? (parts.get(id) ?? { length: 0, shown: [] }) : part
    if (id) {
      parts.set(id, own)
      part.shown.push({ id, times: 1 })
    }
    const dash = dashIn(tag) ?? dashes.at(-1) ?? Infinity
    own.length += piece.length + hiddenLength(tag, dash)
    for (const [, shown = ''] of tag.matchAll(REFERENCE)) own.shown.push({ id: shown, times: 1 })
    const marked = STYLE.test(piece) ? piece : tag
    const points = (SHAPE.test(tag) ? tag : svg).length / POINT_LENGTH
    for (const [, marker = ''] of marked.matchAll(MARKER)) {
      own.shown.push({ id: marker, times: points })
    }
    if (!tag.endsWith('/') && !/^[!?]/.test(tag)) {
      open.push(own)
      dashes.push(dash)
    }
  }
  return parts
}

function drawnLength(parts: Map<string, Part>): number {
  const lengths = new Map<string, number>()
  function lengthOf(id: string, depth: number): number {
    const known = lengths.get(id)
    if (known !== undefined) return known
    if (depth > 1000) return Infinity
    // What shows itself is not drawn.
    lengths.set(id, 0)
    const { length, shown } = parts.get(id) ?? { length: 0, shown: [] }
    const whole = shown.reduce(
      (sum, { id, times }) => sum + times * lengthOf(id, depth + 1),
      length,
    )
    lengths.set(id, whole)
    return whole
  }
  return lengthOf('', 0)
}

function textIn(address: string): string {
  const [header = ''] = DATA_ADDRESS.exec(address) ?? []
  const content = address.slice(header.length + 1).replace(/%([\da-f]{2})/gi, (_, code) => {
    return String.fromCharCode(parseInt(code, 16))
  })
  if (!/;\s*base64\s*$/i.test(header)) return content
  try {
    return atob(content)
  } catch {
    return ''
  }
}

/** Characters by their numbers, except those that would look like markup only here. */
function withoutNumbers(svg: string): string {
  return svg.replace(/&#(x?)([\da-f]{1,6});/gi, (_, hex, code) => {
    const character = String.fromCharCode(parseInt(code, hex ? 16 : 10))
    return /[<>"']/.test(character) ? ' ' : character
  })
}

/**
 * Whether a drawing repeats its parts, and these theirs, or draws so many dashes that the window has no more
 * time or memory for it.
 */
export function isEndlessDrawing(markup: string): boolean {
  // Any encoding of the letters that matter here reads the same without its zeros.
  const svg = withoutNumbers(markup.replaceAll('\0', ''))
  // An entity could hold whole elements.
  if (/<!ENTITY[^>]*[<&]/i.test(svg)) return true
  return drawnLength(partsOf(svg)) - svg.length > MOST_REPEATED
}

/** Whether an address itself holds such a drawing, or a picture of too many. */
export function isDrawingBomb(address: string): boolean {
  if (!/^[^,]{0,1000}data:/i.test(address)) return false
  // Browsers pass over such blanks in an address.
  const whole = address.replace(/[\t\n\r]/g, '')
  const start = whole.search(DATA_ADDRESS)
  if (start < 0) return false
  const text = textIn(whole.slice(start))
  if (/^data:image\/svg/i.test(whole.slice(start))) return isEndlessDrawing(text)
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  return isEndlessInText(bytes)
}
