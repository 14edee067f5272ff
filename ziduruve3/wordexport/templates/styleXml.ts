// Writes a WordprocessingML styles part from plain records whose keys are its element names.

type Attributes = Record<string, string | number>

/** True is an empty element, a text or number its `val`, a record its attributes, a list its children. */
type Value = true | string | number | Attributes | Properties[]

/**
 * An undefined value writes nothing, so optional parts can be passed on without a check.
 */
export interface Properties {
  [element: string]: Value | undefined
}

/**
 * Apart from `type`, `id`, `isDefault` and `custom`, which become attributes, each field is
 * written as an element under its own key. A new field therefore needs a place in ELEMENT_ORDER.
 */
export interface Style {
  type: 'paragraph' | 'character' | 'table' | 'numbering'
  id: string
  name: string
  isDefault?: true
  custom?: true
  /**
   * This and the next two hold the id of another style and not its name: "SCENEHEADING", not
   * "SCENE HEADING".
   */
  basedOn?: string
  next?: string
  link?: string
  uiPriority?: number
  semiHidden?: true
  unhideWhenUsed?: true
  qFormat?: true
  pPr?: Properties
  rPr?: Properties
  tblPr?: Properties
}

/** Word refuses elements that are out of the schema's order. */
const ELEMENT_ORDER =
  `name basedOn next link uiPriority semiHidden unhideWhenUsed qFormat pPr rPr tblPr
  keepNext keepLines widowControl numPr pBdr tabs spacing ind contextualSpacing jc outlineLvl
  rFonts b bCs i iCs caps color kern sz szCs u lang tblInd tblBorders tblCellMar`.split(/\s+/)

/**
 * Namespace addresses are only compared as names, so they must match Word's to the letter.
 */
const OFFICE = 'http://schemas.microsoft.com/office/word'
const NAMESPACES = {
  mc: 'http://schemas.openxmlformats.org/markup-compatibility/2006',
  r: 'http://schemas.openxmlformats.org/officeDocument/2006/relationships',
  w: 'http://schemas.openxmlformats.org/wordprocessingml/2006/main',
  w14: `${OFFICE}/2010/wordml`,
  w15: `${OFFICE}/2012/wordml`,
  w16cex: `${OFFICE}/2018/wordml/cex`,
  w16cid: `${OFFICE}/2016/wordml/cid`,
  w16: `${OFFICE}/2018/wordml`,
  w16sdtdh: `${OFFICE}/2020/wordml/sdtdatahash`,
  w16se: `${OFFICE}/2015/wordml/symex`,
}

/**
 * The content is XML that has already been written. Without it the element closes itself:
 * `tag('jc', { val: 'center' })` gives `<w:jc w:val="center"/>`.
 */
function tag(name: string, attributes: Attributes, content = ''): string {
  const pairs = Object.entries(attributes).map(([key, value]) => ` w:${key}="${value}"`)
  return `<w:${name}${pairs.join('')}${content ? `>${content}</w:${name}>` : '/>'}`
}

/**
 * Lists are tested before records because an array is an object too, and would otherwise have its
 * indexes written as attributes. Zero is a value like others: `widowControl: 0` becomes
 * `w:val="0"`, which turns the property off.
 */
function element(name: string, value: Value | undefined): string {
  if (value === undefined) return ''
  if (value === true) return tag(name, {})
  if (Array.isArray(value)) return tag(name, {}, value.map(elements).join(''))
  return tag(name, typeof value === 'object' ? value : { val: value })
}

/**
 * Sorts within one record only; a list keeps the order of its records, and can so repeat a name,
 * as the tabs do. Names missing from ELEMENT_ORDER get -1 and come first, in the order in which
 * they were written, since the sort is stable. The sides of `tblCellMar` rely on that.
 */
function elements(properties: Properties): string {
  return Object.entries(properties)
    .sort(([a], [b]) => ELEMENT_ORDER.indexOf(a) - ELEMENT_ORDER.indexOf(b))
    .map(([name, value]) => element(name, value))
    .join('')
}

function styleXml({ type, id, isDefault, custom, pPr, rPr, tblPr, ...facts }: Style): string {
  // Spreading undefined adds nothing, so an ordinary style gets neither mark.
  const marks = { ...(isDefault && { default: 1 }), ...(custom && { customStyle: 1 }) }
  // The lists make these records children; bare, they would be written as attributes.
  const looks = { pPr: pPr && [pPr], rPr: rPr && [rPr], tblPr: tblPr && [tblPr] }
  return tag('style', { type, ...marks, styleId: id }, elements({ ...facts, ...looks }))
}

/**
 * The defaults hold for built-in styles without an exception, and for what an exception leaves
 * unsaid. The count is given apart because it may exceed the number of exceptions.
 */
function latentStylesXml(count: number, exceptions: Attributes[]): string {
  const defaults = {
    defLockedState: 0,
    defUIPriority: 99,
    defSemiHidden: 0,
    defUnhideWhenUsed: 0,
    defQFormat: 0,
  }
  const content = exceptions.map((exception) => tag('lsdException', exception)).join('')
  return tag('latentStyles', { ...defaults, count }, content)
}

interface StylesPart {
  lineEnd: '\n' | '\r\n'
  /** The prefixes of the extensions that a reader need not know. */
  ignorable: (keyof typeof NAMESPACES)[]
  /**
   * What text and paragraphs look like before a style applies, Normal included.
   */
  defaults: { rPr: Properties; pPr: Properties }
  latent: { count: number; exceptions: Attributes[] }
  styles: Style[]
}

/**
 * The order of the parts is the schema's: defaults, latent styles, then the styles themselves.
 */
export function stylesPart({ lineEnd, ignorable, defaults, latent, styles }: StylesPart): string {
  // A prefix named in `mc:Ignorable` must be declared on the element, or the part is invalid. Both
  // are therefore made from the same list.
  const namespaces = Object.entries(NAMESPACES)
    .filter(([prefix]) => ['mc', 'r', 'w', ...ignorable].includes(prefix))
    .map(([prefix, address]) => `xmlns:${prefix}="${address}"`)
  return [
    `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>${lineEnd}`,
    `<w:styles ${namespaces.join(' ')} mc:Ignorable="${ignorable.join(' ')}">`,
    element('docDefaults', [
      { rPrDefault: [{ rPr: [defaults.rPr] }] },
      { pPrDefault: [{ pPr: [defaults.pPr] }] },
    ]),
    latentStylesXml(latent.count, latent.exceptions),
    ...styles.map(styleXml),
    '</w:styles>',
  ].join('')
}
