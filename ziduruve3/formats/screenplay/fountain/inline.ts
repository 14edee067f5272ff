import { mergeRuns, rewriteText } from '../runs'
import { TextNode, type Emphasis, type InlineNode } from '../syntaxTree'
import { escapeBackslashes, type NotePlaceholders } from './placeholders'

type Flag = keyof Emphasis

const MARKERS: Record<Flag, string> = { isBold: '**', isItalic: '*', isUnderline: '_' }

/** In the order of the passes: the markers of one pass are ordinary characters to the next. */
const SPANS: [Flag, RegExp][] = [
  ['isBold', /\*\*[^*\n][^\n]*?\*\*/g],
  ['isUnderline', /_[^_\n]+_/g],
  ['isItalic', /\*[^*\n]+\*/g],
]

/** No markers: what is escaped, and words that are left out within a line, which would come back without their marks. */
const LITERAL = /\\[\\*_]|\/\*\s(?:(?!\/\*|\*\/)[^\n])*\s\*\//g

function findMarkers(text: string): { at: number; flag: Flag }[] {
  const markers: { at: number; flag: Flag }[] = []
  let masked = text.replace(LITERAL, ({ length }) => ' '.repeat(length))
  for (const [flag, span] of SPANS) {
    const { length } = MARKERS[flag]
    const mask = ' '.repeat(length)
    masked = masked.replace(span, (found: string, at: number) => {
      markers.push({ at, flag }, { at: at + found.length - length, flag })
      return mask + found.slice(length, -length) + mask
    })
  }
  return markers.sort((a, b) => a.at - b.at)
}

/** Markers are switches, not a stack, so spans may overlap. */
export function processFormattableText(text: string, notes: NotePlaceholders): InlineNode[] {
  if (text === '') return [new TextNode('')]
  const switches: Emphasis = { isBold: false, isItalic: false, isUnderline: false }
  const pieces: InlineNode[][] = []
  let consumed = 0
  for (const { at, flag } of findMarkers(text)) {
    pieces.push(notes.processText(text.slice(consumed, at), switches))
    switches[flag] = !switches[flag]
    consumed = at + MARKERS[flag].length
  }
  pieces.push(notes.processText(text.slice(consumed), switches))
  return pieces.flat()
}

export function expandTabs(text: string): string {
  return text.replaceAll('\t', '    ')
}

/** Runs as one Fountain line can hold them: no line feed, no tab, no empty note. */
export function asOneLine(runs: InlineNode[]): InlineNode[] {
  const flat = rewriteText(runs, (text) => expandTabs(text).replace(/[\r\n]+/g, ' '))
  return mergeRuns(flat.filter((run) => run.value !== ''))
}

function replaceFountainEntities(text: string): string {
  return escapeBackslashes(text).replace(/[_*[\]]|<$/g, '\\$&')
}

/**
 * Writes a marker only where emphasis changes. Closing and reopening at every run would pile up
 * asterisks that read back differently. `nesting` lists the emphases from the outside in.
 */
export function formatText(
  runs: InlineNode[],
  notes: NotePlaceholders,
  nesting: Flag[] = ['isBold', 'isItalic', 'isUnderline'],
): string {
  const markers = (flags: Flag[]) => flags.map((flag) => MARKERS[flag]).join('')
  let written = ''
  let open: Flag[] = []
  let waitingNotes = ''
  for (const run of [...mergeRuns(runs), new TextNode('')]) {
    if (run.type === 'note') {
      waitingNotes += notes.add(run.value)
      continue
    }
    const wanted = nesting.filter((flag) => run[flag])
    const closing = markers(open.filter((flag) => !run[flag]).reverse())
    const opening = markers(wanted.filter((flag) => !open.includes(flag)))
    written += closing + waitingNotes + opening
    // Only there would it force an action, and other programs show the backslash.
    if (written === '' && run.value.startsWith('!')) written = '\\'
    written += replaceFountainEntities(run.value)
    open = wanted
    waitingNotes = ''
  }
  return written
}
