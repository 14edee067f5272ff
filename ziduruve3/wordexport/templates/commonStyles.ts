// The vocabulary in which both templates are written, and the styles that they share.
import type { Properties, Style } from './styleXml'

/**
 * The three fields left out come from the arguments of the helpers below, so details can replace a
 * parent or a look but not a style's identity.
 */
type Details = Omit<Partial<Style>, 'type' | 'id' | 'name'>

/**
 * Word sets complex scripts such as Arabic and Hebrew by the Cs twins alone. With only `b`, their
 * letters would stay light.
 */
export const BOLD = { b: true, bCs: true } as const
export const ITALIC = { i: true, iCs: true } as const
/**
 * Keeps a style out of Word's lists until a document uses it.
 */
export const HIDDEN = { semiHidden: true, unhideWhenUsed: true } as const
export const LANGUAGES = { val: 'en-US', eastAsia: 'en-US', bidi: 'ar-SA' }

/**
 * Sets the font of Latin text only. East Asian and complex scripts keep what they inherit, unless
 * the caller adds `eastAsia` or `cs`.
 */
export const font = (name: string) => ({ ascii: name, hAnsi: name })
/**
 * Word counts in half points, so `size(24)` is 12 points.
 */
export const size = (halfPoints: number) => ({ sz: halfPoints, szCs: halfPoints })

/**
 * The details are spread last, so a `basedOn` among them replaces Normal, as for TRANS OUT, which
 * rests on TRANSIN.
 */
export function paragraph(id: string, name: string, details: Details = {}): Style {
  return { type: 'paragraph', id, name, basedOn: 'Normal', ...details }
}

export function character(id: string, name: string, details: Details = {}): Style {
  return { type: 'character', id, name, basedOn: 'DefaultParagraphFont', ...details }
}

export function table(id: string, name: string, details: Details = {}): Style {
  return { type: 'table', id, name, basedOn: 'TableNormal', ...details }
}

/**
 * It has no `basedOn`, being the root on which `paragraph` rests the others.
 */
export function normal(details: Details): Style {
  return {
    type: 'paragraph',
    id: 'Normal',
    name: 'Normal',
    isDefault: true,
    qFormat: true,
    ...details,
  }
}

/**
 * Outline levels count from 0, so heading 1 gets 0. For level 1 the comparison gives false, which
 * `|| undefined` turns into a field that is not written; the type has no place for false.
 */
export function heading(level: number, pPr: Properties, rPr: Properties): Style {
  return paragraph(`Heading${level}`, `heading ${level}`, {
    next: 'Normal',
    uiPriority: 9,
    unhideWhenUsed: level > 1 || undefined,
    qFormat: true,
    pPr: { ...pPr, outlineLvl: level - 1 },
    rPr,
  })
}

/** The paragraph style, followed by the character style that applies its look to a few words. */
export function linked(style: Style, details: Details = {}): [Style, Style] {
  // Only what suits a few words is taken over: paragraph properties, `next` and `qFormat` stay
  // behind.
  const { id, name, uiPriority, semiHidden, rPr } = style
  // Turns "heading 1" into "Heading 1 Char".
  const twinName = `${name[0]?.toUpperCase()}${name.slice(1)} Char`
  // The details come last, and an `rPr` among them replaces the style's whole look instead of
  // being merged with it. Whoever passes one must repeat what the twin should keep.
  const twin = { custom: true, link: id, uiPriority, semiHidden, rPr, ...details } as const
  // Each style must name the other for Word to treat them as a pair. The given style is copied, so
  // a shared one such as QUOTE stays without a link elsewhere.
  return [{ ...style, link: `${id}Char` }, character(`${id}Char`, twinName, twin)]
}

export function hyperlink(color: string): Style {
  return character('Hyperlink', 'Hyperlink', {
    uiPriority: 99,
    unhideWhenUsed: true,
    rPr: { color: { val: color, themeColor: 'hyperlink' }, u: 'single' },
  })
}

/**
 * A twip is a twentieth of a point: 108 are 5.4 points.
 */
const twips = (w: number) => ({ w, type: 'dxa' })
const DEFAULT = { isDefault: true, uiPriority: 99, ...HIDDEN } as const

/** What every style of its type rests on. */
export const DEFAULT_STYLES: Style[] = [
  {
    type: 'character',
    id: 'DefaultParagraphFont',
    name: 'Default Paragraph Font',
    ...DEFAULT,
    uiPriority: 1,
  },
  {
    type: 'table',
    id: 'TableNormal',
    name: 'Normal Table',
    ...DEFAULT,
    tblPr: {
      tblInd: twips(0),
      tblCellMar: [{ top: twips(0), left: twips(108), bottom: twips(0), right: twips(108) }],
    },
  },
  { type: 'numbering', id: 'NoList', name: 'No List', ...DEFAULT },
]

export const CENTER = paragraph('Center', 'Center', { custom: true, pPr: { jc: 'center' } })

/**
 * A border's `sz` is in eighths of a point, so 18 gives a bar of 2.25 points. The indent of 567
 * twips is about one centimetre.
 */
export const QUOTE = paragraph('Quote', 'Quote', {
  next: 'Normal',
  uiPriority: 29,
  qFormat: true,
  pPr: {
    pBdr: [{ left: { val: 'single', sz: 18, space: 4, color: '5B9BD5', themeColor: 'accent5' } }],
    ind: { left: 567 },
  },
  rPr: { color: { val: '000000', themeColor: 'text1' } },
})

/**
 * The number refers to a list in the numbering part, which has to define it.
 */
export const LIST_PARAGRAPH = paragraph('ListParagraph', 'List Paragraph', {
  uiPriority: 34,
  qFormat: true,
  pPr: { numPr: [{ numId: 1 }] },
})
