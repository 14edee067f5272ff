import { isProse } from './isProse'
import type { Citation, InlineTex, FootnoteMark } from './nodes'

export type InlineAtom = InlineTex | FootnoteMark | Citation

interface AtomMatch {
  node: InlineAtom
  end: number
}

// Others write formulas without blanks inside the signs. Then a digit or letter beside them tells of prices,
// but for the end of "$n$th".
const tex =
  /\$\$ (.+?) \$\$|\$ ([^$\n]+?) \$|(?<![\p{L}\d$])(\$\$?)([^\s$](?:[^$\n]*[^\s$\\])?)\3(?!(?!(?:th|st|nd|rd|te[nrs]?|s)\b)[\p{L}\d$])/uy
const reference = /\[\^([^[\]\n]+)\](?!\()/y
const wrappedCitation = /\[\( ([^[\]()\n]+) \)\](?!\()/y
// Only an id that begins with "@" tells a citation from an aside, and an id holds no blanks.
// In front of an address or of its label, "[@anna]" is the text of a link.
const citation =
  /\[((?:[^[\]()\s;@][^[\]()\s;]*;)*@[^[\]()\s;]+(?:;[^[\]()\s;]+|; +@[^[\]()\s;]+)*)\](?!\(|\[[^[\]^@(][^[\]]*\](?!\())/y

export function matchAt(pattern: RegExp, source: string, offset: number): RegExpExecArray | null {
  pattern.lastIndex = offset
  return pattern.exec(source)
}

/** The formula, reference or citation that begins at `offset`, if any. */
export function atomAt(source: string, offset: number): AtomMatch | undefined {
  for (const pattern of [tex, reference, wrappedCitation, citation]) {
    const match = matchAt(pattern, source, offset)
    if (!match) continue
    const value = (match[1] ?? match[2] ?? match[4] ?? '').trim()
    const end = offset + match[0].length
    if (pattern === reference) return { node: { type: 'reference', value }, end }
    if (pattern !== tex) {
      return { node: { type: 'citation', value, wrapped: pattern === wrappedCitation }, end }
    }
    const before = source.slice(Math.max(0, offset - 2), offset)
    if (!value || isProse(value, before, source.slice(end, end + 2))) return
    return { node: { type: 'inlineTex', value }, end }
  }
}

export function atomSource(atom: InlineAtom): string {
  switch (atom.type) {
    case 'inlineTex': {
      const delimiter = atom.value.includes('$') ? '$$' : '$'
      return `${delimiter} ${atom.value.replace(/\r?\n/g, ' ')} ${delimiter}`
    }
    case 'reference':
      return `[^${atom.value}]`
    case 'citation': {
      const ids = atom.value
        .replace(/[[\]()]/g, '')
        .split(';')
        .map((id) => id.trim())
        .filter(Boolean)
        .join(';')
      return atom.wrapped ? `[( ${ids} )]` : `[${ids}]`
    }
  }
}
