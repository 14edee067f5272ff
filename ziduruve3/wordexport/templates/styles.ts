// The styles part of word documents.
import {
  BOLD,
  CENTER,
  character,
  DEFAULT_STYLES,
  font,
  heading,
  HIDDEN,
  hyperlink,
  ITALIC,
  LANGUAGES,
  linked,
  LIST_PARAGRAPH,
  normal,
  paragraph,
  QUOTE,
  size,
} from './commonStyles'
import { LATENT_STYLES } from './latentStyles'
import { stylesPart, type Properties } from './styleXml'

/**
 * For `major` the names are majorHAnsi and majorBidi. The East Asian one is passed in full because
 * it does not follow that pattern in both uses: the defaults give minorHAnsi.
 */
function themeFonts(theme: 'major' | 'minor', eastAsiaTheme: string) {
  const latin = `${theme}HAnsi`
  return { asciiTheme: latin, eastAsiaTheme, hAnsiTheme: latin, cstheme: `${theme}Bidi` }
}

const ACCENT = { val: '4472C4', themeColor: 'accent1' }
/**
 * `val` is the colour already darkened, for readers without themes. Word darkens the accent itself
 * by `themeShade`, so the two must be changed together.
 */
const shadedAccent = (val: string, themeShade: string) => ({ ...ACCENT, val, themeShade })

/**
 * The given look is spread last and could replace the theme fonts. The twin gets the finished
 * look, fonts included.
 */
function linkedHeading(level: number, before: number, rPr: Properties) {
  const pPr: Properties = { keepNext: true, keepLines: true, spacing: { before } }
  return linked(heading(level, pPr, { rFonts: themeFonts('major', 'majorEastAsia'), ...rPr }))
}

/**
 * Pairs of a paragraph style and its twin, taken apart below so that the two halves can stand in
 * different places.
 */
const headings = [
  linkedHeading(1, 480, { ...BOLD, color: shadedAccent('2D4F8E', 'B5'), ...size(32) }),
  linkedHeading(2, 200, { ...BOLD, color: ACCENT, ...size(26) }),
  linkedHeading(3, 200, { ...BOLD, color: ACCENT }),
  linkedHeading(4, 200, { ...BOLD, ...ITALIC, color: ACCENT }),
]
const [heading5, heading5Char] = linkedHeading(5, 40, { color: shadedAccent('2F5496', 'BF') })

const RARE = { uiPriority: 99, unhideWhenUsed: true } as const
/**
 * Holds only `rPr`, which suits both a paragraph style and a character style; it serves as details
 * for one of each.
 */
const CODE = { ...RARE, rPr: { rFonts: font('Courier'), ...size(20) } }
const BALLOON = { rFonts: { ...font('Lucida Grande'), cs: 'Lucida Grande' }, ...size(18) }

/**
 * Takes out the first blank only, which is enough for names of two words: "Intense Emphasis"
 * becomes IntenseEmphasis.
 */
const emphasis = (name: string, uiPriority: number, rPr: Properties) =>
  character(name.replace(' ', ''), name, { uiPriority, qFormat: true, rPr })

/**
 * The defaults space lines at 276, which is 1.15 lines, and Normal goes back to 240, a single
 * line, with no gap after. QUOTE is linked here, so this part also declares QuoteChar. The cut at
 * 365 depends on the order of LATENT_STYLES. List Number points to list 5 of the numbering part.
 */
export default stylesPart({
  lineEnd: '\n',
  ignorable: ['w14', 'w15', 'w16se', 'w16cid'],
  defaults: {
    rPr: { rFonts: themeFonts('minor', 'minorHAnsi'), ...size(22), lang: LANGUAGES },
    pPr: { spacing: { after: 200, line: 276, lineRule: 'auto' } },
  },
  latent: { count: 377, exceptions: LATENT_STYLES.slice(0, 365) },
  styles: [
    normal({
      pPr: { spacing: { after: 0, line: 240, lineRule: 'auto' }, contextualSpacing: true },
    }),
    ...headings.map(([style]) => style),
    heading5,
    ...DEFAULT_STYLES,
    ...headings.map(([, twin]) => twin),
    ...linked(QUOTE),
    LIST_PARAGRAPH,
    hyperlink('0563C1'),
    ...linked(paragraph('BalloonText', 'Balloon Text', { ...RARE, ...HIDDEN, rPr: BALLOON })),
    ...linked(paragraph('HTMLPreformatted', 'HTML Preformatted', CODE)),
    character('HTMLCode', 'HTML Code', CODE),
    paragraph('ListNumber', 'List Number', { ...RARE, pPr: { numPr: [{ numId: 5 }] } }),
    emphasis('Strong', 22, BOLD),
    emphasis('Intense Emphasis', 21, { ...BOLD, ...ITALIC, color: ACCENT }),
    emphasis('Emphasis', 20, ITALIC),
    heading5Char,
    ...linkedHeading(6, 40, { ...ITALIC, color: shadedAccent('1F3763', '7F') }),
    CENTER,
  ],
})
