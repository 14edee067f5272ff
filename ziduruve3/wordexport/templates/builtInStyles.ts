// Built-in styles that the screenplay template declares for a writer's later use.
import {
  character,
  font,
  HIDDEN,
  hyperlink,
  ITALIC,
  linked,
  paragraph,
  table,
} from './commonStyles'
import { list, numbered, withAccents } from './latentStyles'
import type { Style } from './styleXml'

const UNUSED = { uiPriority: 99, ...HIDDEN }
/**
 * Shared by the paragraph and the character style for code, so that both look alike.
 */
const CODE = { ...UNUSED, rPr: { rFonts: font('Consolas'), sz: 22, szCs: 20 } }

/**
 * For ids only; the names keep their blanks and hyphens. "E-mail Signature" gives
 * "EmailSignature".
 */
const idOf = (name: string) => name.replace(/[ -]/g, '')

/**
 * The ids differ from the names in more than blanks: "Dark List Accent 3" gives
 * "DarkList-Accent3", but "Colorful Grid Accent 1" gives "ColourfulGridAccent1", and "Grid Table 1
 * Light Accent 2" gets no hyphen either.
 */
function tableId(name: string): string {
  const id = idOf(name).replace('Colorful', 'Colourful')
  const hyphenated = !id.includes('Colourful') && id !== 'GridTable1LightAccent2'
  return hyphenated ? id.replace('Accent', '-Accent') : id
}

const LINKED = list(`Balloon Text, Body Text, Body Text 2, Body Text 3, Body Text First Indent,
  Body Text Indent, Body Text First Indent 2, Body Text Indent 2, Body Text Indent 3, Closing,
  Comment Text, Comment Subject, Date, Document Map, E-mail Signature, Endnote Text, Footnote Text,
  HTML Address, Intense Quote`)

const PARAGRAPHS = [
  ...list('Bibliography, Block Text, Caption, Envelope Address, Envelope Return, Index Heading'),
  ...numbered('Index', 9),
]

const CHARACTERS = list(`Book Title, Comment Reference, Endnote Reference, FollowedHyperlink,
  Footnote Reference, Hashtag, HTML Acronym, HTML Cite, HTML Definition, HTML Keyboard, HTML Sample,
  HTML Typewriter, HTML Variable, Intense Emphasis, Intense Reference`)

/**
 * Each entry is a family. withAccents makes the names of its members, which then share one group.
 */
const TABLES = list(`Colorful Grid, Colorful List, Colorful Shading, Dark List, Grid Table 1 Light,
  Grid Table 2, Grid Table 3, Grid Table 4, Grid Table 5 Dark, Grid Table 6 Colorful,
  Grid Table 7 Colorful, Light Grid`)

/** A group stays together when the styles are put into alphabetical order. */
const groups: Style[][] = [
  ...LINKED.map((name) => linked(paragraph(idOf(name), name, UNUSED))),
  ...PARAGRAPHS.map((name) => [paragraph(idOf(name), name, UNUSED)]),
  ...CHARACTERS.map((name) => [character(idOf(name), name, UNUSED)]),
  ...TABLES.map((family) => withAccents(family).map((name) => table(tableId(name), name, UNUSED))),
  linked(paragraph('HTMLPreformatted', 'HTML Preformatted', CODE)),
  [character('HTMLCode', 'HTML Code', CODE)],
  [character('Emphasis', 'Emphasis', { ...UNUSED, rPr: ITALIC })],
  [hyperlink('0000FF')],
]

/**
 * A group's first style alone decides its place, so no group may be empty; the order within a
 * group stays as it was made. The fixed locale keeps the result independent of the machine's
 * language.
 */
export const BUILT_IN_STYLES = groups
  .sort(([a], [b]) => a!.name.localeCompare(b!.name, 'en'))
  .flat()
