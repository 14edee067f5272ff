import { limitAttributes } from './limitAttributes'
import { addressesIn, isQuicklyDrawn } from './pictureData'

const words = (text: string) => text.trim().split(/\s+/)

const TAGS = words(`
  p div span br hr h1 h2 h3 h4 h5 h6 blockquote pre code kbd samp var ul ol li dl dt dd
  table caption colgroup col thead tbody tfoot tr th td label input section article aside
  header footer figure figcaption details summary a img picture source audio video
  strong b em i s del strike ins u mark sub sup small big abbr cite q time center font
  ruby rt rp bdi bdo wbr`)

const PLAIN_ATTRIBUTES = words(`
  class id style dir lang title alt width height align valign colspan rowspan colwidth span
  start reversed value type checked disabled controls open color bgcolor datetime target rel
  tex name wrapped meta forced dual lyrics note h1`)

const LINK_ADDRESS = /^(?:https?:|mailto:|tel:|(?:rideva|scrivel):\/\/view\/|#)/i
const MEDIA_ADDRESS = /^(?:https?:|blob:|data:image\/|(?:rideva-files|rideva-assets|qka?):\/\/)/i

/** Pages leave the scheme out where it is their own. */
const withScheme = (address: string) => address.replace(/^\/\/(?=\w)/, 'https://')

/**
 * Looks only: nothing that takes an element out of the flow, where it could pose as the app, and no shadows, of
 * which a short text can have so many that it is never drawn.
 */
const STYLE_PROPERTY = new RegExp(
  `^(?:${words(`
    color background background-color font font-.+ text-(?!shadow).+ line-height letter-spacing
    white-space(?:-collapse)? vertical-align direction list-style-type (?:min-|max-)?(?:width|height)
    (?:margin|padding|border)(?:-.+)? (?:page-)?break-.+ display float clear`).join('|')})$`,
)
/** Such lengths would push the words out of sight, and print an entry on thousands of pages. */
const HUGE_LENGTH = /(?<![#\w.])(?:\d{4}|[\d.]+e\+?\d)|\*/i
const CSS_FUNCTION = /(?<![\w-])([\w-]*)\(/g
const HARMLESS_CSS_FUNCTION = /^(?:rgba?|hsla?|hwb|(?:ok)?l(?:ab|ch)|color|calc|var|)$/i

/** A browser looks for each font that is named until it finds one, and anew for each size. */
const MOST_NAMED_FONTS = 20

function isHarmlessDeclaration(declaration: string): boolean {
  const [property = '', value] = declaration.split(':')
  if (value === undefined || /\\|\/\*/.test(declaration)) return false
  const functions = [...declaration.matchAll(CSS_FUNCTION)]
  const name = property.trim().toLowerCase()
  return (
    STYLE_PROPERTY.test(name) &&
    (!/^font/.test(name) || value.split(',').length <= MOST_NAMED_FONTS) &&
    (name === 'width' || !HUGE_LENGTH.test(value)) &&
    // Each grid within another takes a browser four times as long: of ten, one is never drawn.
    !(name === 'display' && /grid/i.test(value)) &&
    functions.every(([, name = '']) => HARMLESS_CSS_FUNCTION.test(name))
  )
}

/** The value an attribute may keep, or null when it must go. A sound value is left untouched. */
export function allowedAttributeValue(name: string, value: string): string | null {
  switch (name) {
    case 'href': {
      const address = withScheme(value)
      return LINK_ADDRESS.test(address) ? address : null
    }
    case 'srcset':
      return MEDIA_ADDRESS.test(value) && addressesIn(value).every(isQuicklyDrawn) ? value : null
    case 'src':
    case 'poster': {
      const address = withScheme(value)
      // Of what a `src` holds, a page makes a still picture if need be.
      const isShown = name === 'src' || isQuicklyDrawn(address)
      return MEDIA_ADDRESS.test(address) && isShown ? address : null
    }
    case 'id':
    case 'name':
      // A named element is a global, and a frame takes these two for a native host.
      return value === 'Native' || value === 'webkit' ? null : value
    case 'target':
      return '_blank'
    case 'height':
      return /\d{5}/.test(value) ? null : value
    case 'style': {
      const declarations = value.split(';')
      return declarations.filter((it) => !it.trim() || isHarmlessDeclaration(it)).join(';') || null
    }
    default:
      return value
  }
}

interface SanitizedElement {
  nodeName: string
  textContent: string | null
  getAttribute(name: string): string | null
  hasAttribute(name: string): boolean
  removeAttribute(name: string): void
  setAttribute(name: string, value: string): void
}

interface AttributeVerdict {
  attrName: string
  attrValue: string
  keepAttr: boolean
  forceKeepAttr: boolean | undefined
}

/** As much of a DOMPurify instance as is needed here, where there are no DOM types. */
interface Purifier<Fragment> {
  setConfig(config: object): void
  addHook(
    entryPoint: 'uponSanitizeAttribute',
    hook: (element: SanitizedElement, verdict: AttributeVerdict) => void,
  ): void
  addHook(entryPoint: 'afterSanitizeAttributes', hook: (element: SanitizedElement) => void): void
  sanitize(fragment: Fragment): string
}

interface Page<Fragment> {
  implementation: {
    createHTMLDocument(): { createRange(): { createContextualFragment(html: string): Fragment } }
  }
}

function judgeAttribute(element: SanitizedElement, verdict: AttributeVerdict): void {
  const value = allowedAttributeValue(verdict.attrName, verdict.attrValue)
  if (value === null) verdict.keepAttr = false
  else verdict.attrValue = value
  // A footnote may be labelled "title": on these elements a name cannot shadow a DOM property.
  if (verdict.attrName === 'name' && ['DIV', 'SPAN', 'P'].includes(element.nodeName)) {
    verdict.forceKeepAttr = true
  }
}

function finishElement(element: SanitizedElement): void {
  if (element.nodeName === 'INPUT') element.setAttribute('type', 'checkbox')
  if (element.nodeName === 'A' && element.hasAttribute('target')) {
    element.setAttribute('rel', 'noopener noreferrer nofollow')
  }
}

/** In a whole text. A browser reserves every place that a cell spans, and far wider ones beside it. */
const MOST_SPANNED_PLACES = 100_000

const SPANS = ['colspan', 'rowspan', 'span']

function spannedPlaces(element: SanitizedElement): number {
  return SPANS.map(
    // Zero rows reach to the end of the table.
    (name) => Number.parseInt(element.getAttribute(name) ?? '1', 10) || MOST_SPANNED_PLACES / 1000,
  ).reduce((places, count) => places * count)
}

/** In a whole text: all rows, times the columns of the widest. A browser reserves each, empty or not. */
const MOST_TABLE_PLACES = 300_000

/** Tells of each row and cell, in their order, whether the tables would be too large with it. */
function measureTables(): (element: SanitizedElement) => boolean {
  let [rows, columns, widest] = [0, 0, 0]
  return (element) => {
    if (element.nodeName === 'TR') [rows, columns] = [rows + 1, 0]
    else columns += Math.min(Number.parseInt(element.getAttribute('colspan') ?? '', 10) || 1, 1000)
    const isTooLarge = rows * Math.max(widest, columns) > MOST_TABLE_PLACES
    if (!isTooLarge) widest = Math.max(widest, columns)
    return isTooLarge
  }
}

/** In a whole text: words and their readings above them. To lay out a line takes the square of their number. */
const MOST_READINGS = 4000

/** In a whole text: characters in small capitals. To lay out a paragraph takes the square of their number. */
const MOST_SMALL_CAPITALS = 5000

/** In a whole text: the fonts that it names, times the sizes and other looks in which it wants them. */
const MOST_FONTS = 5000
const FONT_DECLARATION = /(?<![\w-])font(-[a-z-]+)?\s*:([^;]*)/gi

const withoutSmallCapitals = (style: string) =>
  style.replace(FONT_DECLARATION, (declaration) =>
    /(?:small|petite)-caps/i.test(declaration) ? '' : declaration,
  )

/** Takes the fonts out of each further style with which a text would want too many. */
function limitFonts(): (style: string) => string {
  const [names, looks] = [new Set<string>(), new Set(['as it stands'])]
  return (style) =>
    style.replace(FONT_DECLARATION, (declaration: string, property = '', value: string) => {
      const isFamily = /^-family$/i.test(property)
      const named = isFamily || !property ? value.split(',') : []
      const newNames = named.filter((name) => !names.has(name))
      const newLooks = isFamily || looks.has(declaration) ? [] : [declaration]
      const wanted = (names.size + newNames.length) * (looks.size + newLooks.length)
      if (wanted > MOST_FONTS) return ''
      for (const name of newNames) names.add(name)
      for (const look of newLooks) looks.add(look)
      return declaration
    })
}

/**
 * Makes the function through which all untrusted HTML passes before it is shown. It takes over
 * the purifier, so give it an instance of its own: `createSanitizer(DOMPurify(), document)`.
 */
export function createSanitizer<Fragment>(
  purifier: Purifier<Fragment>,
  page: Page<Fragment>,
): (html: string) => string {
  purifier.setConfig({
    ALLOWED_TAGS: TAGS,
    ALLOWED_ATTR: [...PLAIN_ATTRIBUTES, 'href', 'src', 'srcset', 'poster'],
    ADD_URI_SAFE_ATTR: PLAIN_ATTRIBUTES,
    ALLOWED_URI_REGEXP: new RegExp(`${LINK_ADDRESS.source}|${MEDIA_ADDRESS.source}`, 'i'),
  })
  purifier.addHook('uponSanitizeAttribute', judgeAttribute)
  purifier.addHook('afterSanitizeAttributes', finishElement)
  let spanned = 0
  purifier.addHook('afterSanitizeAttributes', (element) => {
    if (!SPANS.some((name) => element.hasAttribute(name))) return
    spanned += spannedPlaces(element)
    if (spanned <= MOST_SPANNED_PLACES) return
    for (const name of SPANS) element.removeAttribute(name)
  })
  let readings = 0
  purifier.addHook('afterSanitizeAttributes', (element) => {
    if (!['RUBY', 'RT'].includes(element.nodeName) || ++readings <= MOST_READINGS) return
    element.setAttribute('style', 'display: inline')
  })
  let smallCapitals = 0
  purifier.addHook('afterSanitizeAttributes', (element) => {
    const style = element.getAttribute('style') ?? ''
    const plain = withoutSmallCapitals(style)
    if (plain === style) return
    if (smallCapitals <= MOST_SMALL_CAPITALS) smallCapitals += element.textContent?.length ?? 0
    if (smallCapitals > MOST_SMALL_CAPITALS) element.setAttribute('style', plain)
  })
  let withFewFonts = limitFonts()
  purifier.addHook('afterSanitizeAttributes', (element) => {
    const style = element.getAttribute('style') ?? ''
    const limited = withFewFonts(style)
    if (limited !== style) element.setAttribute('style', limited)
  })
  let isTooLarge = measureTables()
  // The purifier would parse text into a document, where nested `details` take a browser minutes.
  const inert = page.implementation.createHTMLDocument().createRange()
  purifier.addHook('afterSanitizeAttributes', (element) => {
    if (!['TR', 'TD', 'TH'].includes(element.nodeName) || !isTooLarge(element)) return
    element.removeAttribute('colspan')
    element.setAttribute('style', 'display: block')
  })
  return (html) => {
    spanned = 0
    readings = 0
    smallCapitals = 0
    withFewFonts = limitFonts()
    isTooLarge = measureTables()
    return purifier.sanitize(inert.createContextualFragment(limitAttributes(html)))
  }
}
