// The styles part of screenplays.
import { BUILT_IN_STYLES } from './builtInStyles'
import {
  BOLD,
  CENTER,
  character,
  DEFAULT_STYLES,
  font,
  heading,
  ITALIC,
  LANGUAGES,
  linked,
  LIST_PARAGRAPH,
  normal,
  paragraph,
  QUOTE,
  size,
  table,
} from './commonStyles'
import { LATENT_STYLES } from './latentStyles'
import { stylesPart, type Properties, type Style } from './styleXml'

const COURIER = font('Courier')
const TREBUCHET = font('Trebuchet MS')
const TIMES = 'Times New Roman'
const MINOR_FONT = { asciiTheme: 'minorHAnsi', hAnsiTheme: 'minorHAnsi' }
/**
 * Word goes by the theme colour and its tint; `val` is the plain colour for readers without
 * themes.
 */
const GREY = { val: '595959', themeColor: 'text1', themeTint: 'A6' }
/**
 * With the rule `auto`, a line is 240, so 480 is two.
 */
const DOUBLE_SPACED = { line: 480, lineRule: 'auto' }

/**
 * `keepNext` holds a heading on the page of the text that it announces. The spacing is in twips:
 * 300 before is 15 points.
 */
const underlined = (color: string, before: number, after: number): Properties => ({
  keepNext: true,
  pBdr: [{ bottom: { val: 'single', sz: 2, space: 1, color } }],
  spacing: { before, after },
})
/**
 * Half an inch on either side, and 12 points above.
 */
const INDENTED = { spacing: { before: 240 }, ind: { left: 720, right: 720 } }
const KEPT: Properties = { keepNext: true, ...INDENTED }
const SUBHEADING = { rFonts: TREBUCHET, color: GREY, lang: { eastAsia: 'zh-CN' } }
/**
 * It has no `szCs`, so that each heading can add its own: heading 2 has 14 points in both scripts,
 * heading 3 has 14 and 13.
 */
const LARGE = { ...SUBHEADING, rFonts: { ...TREBUCHET, cs: 'Arial' }, ...BOLD, sz: 28 }
const SMALL = { rFonts: { ...TREBUCHET, eastAsia: 'SimSun' }, color: GREY, sz: 22 }

/**
 * Later keys win over what is spread before them, so heading 1 keeps only the weight and the size
 * of LARGE. Where only one of a pair is set, the look differs by script: heading 4 is bold in
 * complex scripts alone, and italic in the others alone.
 */
const HEADINGS = [
  heading(1, underlined('333399', 300, 180), {
    ...LARGE,
    rFonts: { asciiTheme: 'majorHAnsi', hAnsiTheme: 'majorHAnsi', cs: 'Arial' },
    color: '333399',
    kern: 32,
    szCs: 32,
  }),
  heading(2, underlined('808080', 240, 120), { ...LARGE, iCs: true, szCs: 28 }),
  heading(3, KEPT, { ...LARGE, szCs: 26 }),
  heading(4, KEPT, { ...SUBHEADING, bCs: true, i: true, ...size(28) }),
  heading(5, INDENTED, { ...SUBHEADING, bCs: true, ...ITALIC, szCs: 26 }),
  heading(6, INDENTED, { ...SUBHEADING, bCs: true, ...size(22) }),
  heading(7, INDENTED, { ...SMALL, i: true }),
  heading(8, INDENTED, { ...SMALL, iCs: true }),
  heading(9, INDENTED, SMALL),
]

/** An element of a script; its id is its name without the blanks. */
function scriptElement(name: string, pPr: Properties, details: Partial<Style> = {}): Style {
  // Only blanks go and the case stays: "SCENE HEADING" becomes SCENEHEADING. `next` and `basedOn`
  // must be spelled in that form. The details come last and can replace the parent.
  return paragraph(name.replaceAll(' ', ''), name, { custom: true, qFormat: true, pPr, ...details })
}

/**
 * The twin's look replaces that of the paragraph style, so `caps` is repeated. It names Courier
 * itself because a character style does not rest on Normal, from which the paragraph has its font.
 */
const [characterCue, characterCueChar] = linked(
  scriptElement(
    'CHARACTER',
    { keepNext: true, spacing: { before: 240 }, ind: { left: 2517 } },
    { next: 'Dialogue', rPr: { caps: true } },
  ),
  { rPr: { rFonts: COURIER, caps: true } },
)

const SET_APART = { spacing: { before: 240, after: 240 } }
/**
 * Rests on the twin of the character cue, so that style has to stay in the part as long as this
 * one does.
 */
const [sceneHeading, sceneHeadingChar] = linked(
  scriptElement('SCENE HEADING', SET_APART, { next: 'Normal', rPr: { b: true, caps: true } }),
  { basedOn: 'CHARACTERChar', rPr: { rFonts: COURIER, b: true, caps: true } },
)

/**
 * `next` leads a writer through the script: a cue is followed by dialogue, a parenthetical by a
 * cue, a transition by a scene heading. `contextualSpacing` drops the gap between neighbouring
 * paragraphs of dialogue. TRANS OUT states only its spacing, and has its right alignment and
 * capitals from TRANSIN.
 */
const SCRIPT_ELEMENTS = [
  characterCue,
  sceneHeading,
  characterCueChar,
  sceneHeadingChar,
  scriptElement('TRANS IN', { jc: 'right' }, { next: 'SCENEHEADING', rPr: { caps: true } }),
  scriptElement(
    'Dialogue',
    { spacing: { after: 240 }, ind: { left: 1440 }, contextualSpacing: true },
    { next: 'Normal' },
  ),
  scriptElement(
    'Parenthetical',
    { keepNext: true, widowControl: 0, ind: { left: 2160, right: 2160 } },
    { next: 'CHARACTER' },
  ),
  scriptElement('TRANS OUT', SET_APART, { basedOn: 'TRANSIN', next: 'SCENEHEADING' }),
]

/** In half the width of the page. */
const DUAL_DIALOGUE = [
  scriptElement('Character in dual dialogue', { ind: { left: 1260 } }, { basedOn: 'CHARACTER' }),
  scriptElement('Dialogue in dual dialogue', { ind: { left: 360 } }, { basedOn: 'Dialogue' }),
  scriptElement(
    'Parenthetical in dual dialogue',
    { ind: { left: 720, right: 360 } },
    { basedOn: 'Parenthetical' },
  ),
]

/**
 * Eighths of a point again: 4 is a line of half a point.
 */
const GRID_LINE = { val: 'single', sz: 4, space: 0, color: 'auto' }
/**
 * In the order that the schema demands. They are written as a list, which is not sorted.
 */
const GRID_SIDES = ['top', 'left', 'bottom', 'right', 'insideH', 'insideV']
/**
 * The right stop is at 6.5 inches and the centre stop at half of that, so both belong to a text of
 * that width.
 */
const HEADER_TABS = [{ tab: { val: 'center', pos: 4680 } }, { tab: { val: 'right', pos: 9360 } }]

/**
 * The title starts 150 points down and has outline level 0, as heading 1 does. The twin of the
 * header gets a font and a size that the paragraph style itself lacks.
 */
const PAGE_FURNITURE = [
  paragraph('Footer', 'footer', { pPr: { jc: 'right' } }),
  scriptElement('Address', { spacing: { before: 400 }, contextualSpacing: true }),
  CENTER,
  paragraph('Title', 'Title', {
    pPr: { spacing: { before: 3000, after: 600, ...DOUBLE_SPACED }, jc: 'center', outlineLvl: 0 },
    rPr: { rFonts: { cs: 'Arial' }, bCs: true, caps: true, kern: 28 },
  }),
  scriptElement('Author', { spacing: DOUBLE_SPACED, contextualSpacing: true, jc: 'center' }),
  table('TableGrid', 'Table Grid', {
    tblPr: { tblBorders: GRID_SIDES.map((side) => ({ [side]: GRID_LINE })) },
  }),
  ...linked(paragraph('Header', 'header', { pPr: { tabs: HEADER_TABS } }), {
    rPr: { rFonts: MINOR_FONT, ...size(24) },
  }),
  character('PlaceholderText', 'Placeholder Text', { rPr: { color: GREY } }),
]

/**
 * Normal takes back the 10 points after a paragraph that the defaults give, so script elements
 * state their own gaps. The ids of all these groups, the imported ones too, must differ from each
 * other, and what `basedOn`, `next` and `link` name must be among them. The latent count equals
 * the number of exceptions here.
 */
export default stylesPart({
  lineEnd: '\r\n',
  ignorable: ['w14', 'w15', 'w16se', 'w16cid', 'w16', 'w16cex', 'w16sdtdh'],
  defaults: {
    rPr: { rFonts: { ...MINOR_FONT, eastAsia: TIMES, cs: TIMES }, ...size(24), lang: LANGUAGES },
    pPr: { spacing: { after: 200 } },
  },
  latent: { count: 376, exceptions: LATENT_STYLES },
  styles: [
    normal({ pPr: { spacing: { after: 0 } }, rPr: { rFonts: COURIER } }),
    ...HEADINGS,
    ...DEFAULT_STYLES,
    ...SCRIPT_ELEMENTS,
    ...PAGE_FURNITURE,
    ...BUILT_IN_STYLES,
    ...DUAL_DIALOGUE,
    QUOTE,
    LIST_PARAGRAPH,
  ],
})
