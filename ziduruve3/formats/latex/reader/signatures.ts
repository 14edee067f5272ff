// The commands and environments that the editor models, and the arguments that each takes.
import { ESCAPED_CHARACTERS, FIGURE_SPACE, FONT_FAMILIES, NAMED_CHARACTERS } from '../vocabulary'
import { LIST_TAGS, SECTION_NAMES } from '../vocabulary'

/**
 * Trimming lets a list run over several lines without an empty name at its ends.
 */
const words = (text: string) => text.trim().split(/\s+/)

/**
 * A further group behind a fragment command is left over and read as a group of its own.
 */
export const MOST_FRAGMENT_ARGUMENTS = 6

/**
 * Keyed by the name without its backslash. A later entry replaces an earlier one of the same name,
 * so the dashes and blanks written out here win.
 */
export const CHARACTER_COMMANDS = new Map([
  ...ESCAPED_CHARACTERS.map((character) => [character, character] as const),
  ...NAMED_CHARACTERS,
  ['textendash', '–'],
  ['textemdash', '—'],
  ['space', FIGURE_SPACE],
  [' ', FIGURE_SPACE],
  ['\n', FIGURE_SPACE],
])

/**
 * The text sits flush on the side opposite to the ragged one, so `\raggedright` gives left.
 */
export const ALIGNMENT_COMMANDS = new Map(
  Object.entries({
    centering: 'center',
    Centering: 'center',
    justifying: 'justify',
    raggedleft: 'right',
    RaggedLeft: 'right',
    raggedright: 'left',
    RaggedRight: 'left',
  }),
)

export const ALIGNMENT_ENVIRONMENTS = new Map(
  Object.entries({
    justify: 'justify',
    center: 'center',
    Center: 'center',
    flushleft: 'left',
    FlushLeft: 'left',
    flushright: 'right',
    FlushRight: 'right',
  }),
)

export const FONT_STYLES = words('textbf textit emph underline')
/**
 * The tokenizer makes a star part of the name, so starred forms need entries of their own;
 * `\citeyear*` has none and travels as source.
 */
export const CITATIONS = words(
  'cite cite* citet citet* citep citep* citeauthor citeauthor* citeyear',
)
export const REFERENCES = words('label ref eqref autoref cref')
export const COLOR_COMMANDS = words('textcolor colorbox qkcolorboxrgb qkcolorboxhtml')

/**
 * Sections, chapters and parts get a starred twin, as `chapter` and `chapter*`; paragraphs and
 * captions do not.
 */
const TITLED = [
  ...[...SECTION_NAMES, 'chapter', 'part'].flatMap((name) => [name, `${name}*`]),
  ...words('paragraph subparagraph caption'),
]
const BLOCKS = new Set([...TITLED, ...words('maketitle tableofcontents pagebreak newpage')])
const FRAGMENTS = new Set(
  words(`abstract cventry cvitem cvlistitem cvlistdoubleitem cvitemwithcomment cvdoubleitem
    cvcolumn frame frametitle framesubtitle opening closing encl`),
)

/**
 * Membership here says nothing of arguments: `slide` has no entry in `ENVIRONMENTS` and so takes
 * the brackets and groups that follow it.
 */
export const FRAGMENT_ENVIRONMENTS = new Set(
  words(`letter abstract quote thebibliography frame europecv multicols window table columns
    column block question questions parts subparts tasks minipage oneparchoices checkboxes
    titlepage slide figure subfigure cvcolumns`),
)

export function isFragmentCommand(name: string): boolean {
  return FRAGMENTS.has(name) || name.startsWith('quill')
}

export function isBlockCommand(name: string): boolean {
  return BLOCKS.has(name) || isFragmentCommand(name)
}

/**
 * The arguments in their order: "o" is an optional one, "m" a group that must be there, "g" one
 * that need not, "*" any number of both, and "(" something in parentheses that need not be there.
 */
export type Signature = string

function taking(signature: Signature, names: string[]): [string, Signature][] {
  return names.map((name) => [name, signature])
}

/**
 * An empty signature still means a modelled command, unlike a missing entry. An "o" that finds no
 * bracket is passed over, so `\multirow{2}{*}{x}` fits `omomom` with three groups.
 */
const COMMANDS = new Map([
  ...taking('', [...CHARACTER_COMMANDS.keys(), ...ALIGNMENT_COMMANDS.keys()]),
  ...taking('', words('LaTeX TeX newpage')),
  ...taking('o', words('item pagebreak maketitle tableofcontents')),
  ...taking('m', [...REFERENCES, ...words('vspace nocite')]),
  ...taking('m', [...FONT_STYLES, ...FONT_FAMILIES.keys(), 'textsuperscript', 'textsubscript']),
  ...taking('om', TITLED),
  ...taking('oom', [...CITATIONS, 'includegraphics']),
  ...taking('omm', COLOR_COMMANDS),
  ...taking('omomom', ['multirow']),
  ...taking('mmm', ['multicolumn']),
  ...taking('omoo', ['rowcolor']),
])

/**
 * An empty signature leaves brackets and groups at the start to the content, whereas a name
 * missing here takes them as arguments.
 */
const ENVIRONMENTS = new Map([
  ...taking('', [...ALIGNMENT_ENVIRONMENTS.keys(), ...words('quote abstract titlepage')]),
  ...taking('o', [...LIST_TAGS.keys(), ...words('figure table columns')]),
  ...taking('m', words('thebibliography block')),
  ...taking('om', words('tabular column subfigure letter')),
  ...taking('mom', words('tabularx tabulary')),
  ...taking('moo', words('multicols')),
  ...taking('ooom', words('minipage')),
  ...taking('oogg', words('frame')),
])

/** What may stand between the rows of a table only. */
const RULES = new Map([
  ...taking('', words('hline firsthline lasthline morecmidrules')),
  ...taking('o', words('toprule midrule bottomrule addlinespace hdashline')),
  ...taking('m', words('cline hhline Xhline noalign')),
  ...taking('mo', ['cdashline']),
  ...taking('o(m', ['cmidrule']),
  ...taking('mm', ['Xcline']),
  ...taking('om', ['arrayrulecolor']),
  ...taking('mmm', ['specialrule']),
])
/** Journals have rules of their own. */
const OWN_RULE = /^[a-zA-Z]*(?:hline|tableline|(?:top|mid|bottom|bot|col|heavy|thick|thin)rule)$/

/** Undefined for a command that draws no rule. */
export function ruleSignature(name: string): Signature | undefined {
  // The `??` matters, as an empty signature is a valid one: `morecmidrules` has it and does not
  // match `OWN_RULE`, so `||` would turn it into no rule.
  return RULES.get(name) ?? (OWN_RULE.test(name) ? '' : undefined)
}

export function isTabular(environment: string): boolean {
  // `tabular*` fails the test, so it is read as an ordinary environment, without rules between its
  // rows.
  return /^tabular[xy]?$/.test(environment)
}

/** What a command takes of which nothing is known. */
export const ANY_ARGUMENTS: Signature = '*'
/**
 * Brackets must stand before the groups: the string is `oooogggggg`, with nothing required, so
 * taking a fragment's arguments cannot fail.
 */
const FRAGMENT_ARGUMENTS = `oooo${'g'.repeat(MOST_FRAGMENT_ARGUMENTS)}`

/** Undefined for a command that the editor does not model. */
export function commandSignature(name: string): Signature | undefined {
  return isFragmentCommand(name) ? FRAGMENT_ARGUMENTS : COMMANDS.get(name)
}

export function environmentSignature(name: string): Signature {
  return ENVIRONMENTS.get(name) ?? ANY_ARGUMENTS
}
