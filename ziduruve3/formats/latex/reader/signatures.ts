// The commands that the editor models, and the arguments that each takes. The parser knows no
// signatures: it attaches every bracket and brace that follows a command.
import { ESCAPED_CHARACTERS, FIGURE_SPACE, FONT_FAMILIES, NAMED_CHARACTERS } from '../vocabulary'
import { SECTION_NAMES } from '../vocabulary'

const words = (text: string) => text.trim().split(/\s+/)

export const MOST_FRAGMENT_ARGUMENTS = 6

export const CHARACTER_COMMANDS = new Map([
  ...ESCAPED_CHARACTERS.map((character) => [character, character] as const),
  ...NAMED_CHARACTERS,
  ['textendash', '–'],
  ['textemdash', '—'],
  ['space', FIGURE_SPACE],
  [' ', FIGURE_SPACE],
  ['\n', FIGURE_SPACE],
])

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

export const FONT_STYLES = words('textbf textit emph underline')
export const CITATIONS = words(
  'cite cite* citet citet* citep citep* citeauthor citeauthor* citeyear',
)
export const COLOR_COMMANDS = words('textcolor colorbox qkcolorboxrgb qkcolorboxhtml')

const TITLED = [
  ...[...SECTION_NAMES, 'chapter', 'part'].flatMap((name) => [name, `${name}*`]),
  ...words('paragraph subparagraph caption'),
]
const BLOCKS = new Set([...TITLED, ...words('maketitle tableofcontents pagebreak newpage')])
const FRAGMENTS = new Set(
  words(`abstract cventry cvitem cvlistitem cvlistdoubleitem cvitemwithcomment cvdoubleitem
    cvcolumn frame frametitle framesubtitle opening closing encl`),
)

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

/** At most `options` optional arguments, then `groups` groups, of which `required` must be there. */
interface Signature {
  options: number
  groups: number
  required: number
}

function taking(options: number, groups: number, names: string[]): [string, Signature][] {
  return names.map((name) => [name, { options, groups, required: groups }])
}

const SIGNATURES = new Map([
  ...taking(0, 0, [...CHARACTER_COMMANDS.keys(), ...ALIGNMENT_COMMANDS.keys()]),
  ...taking(0, 0, words('LaTeX TeX hline maketitle tableofcontents newpage')),
  ...taking(1, 0, words('item pagebreak')),
  ...taking(0, 1, [...FONT_STYLES, ...FONT_FAMILIES.keys(), 'textsuperscript', 'textsubscript']),
  ...taking(1, 1, TITLED),
  ...taking(2, 1, [...CITATIONS, 'includegraphics']),
  ...taking(1, 2, COLOR_COMMANDS),
])

export function signatureOf(name: string): Signature | undefined {
  if (!isFragmentCommand(name)) return SIGNATURES.get(name)
  return { options: Infinity, groups: MOST_FRAGMENT_ARGUMENTS, required: 0 }
}
