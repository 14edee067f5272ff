/** The style by which a stored `div` is a page break. */
export const PAGE_BREAK_STYLE = 'page-break-after: always;'

export function isPageBreakStyle(style: string): boolean {
  return style.includes('page-break-after:') && style.includes('always')
}

/** A link to another entry or document: the host opens it, not the browser. */
export function isInternalLink(href: string): boolean {
  return href.startsWith('rideva://view/') || href.startsWith('scrivel://view/')
}

/** An address that would run code when followed. Browsers skip controls and blanks in a scheme. */
export function isScriptAddress(href: string): boolean {
  return /^(javascript|vbscript|data):/i.test(href.replace(/[\p{Cc} ]/gu, ''))
}

/** A picture may say how large it is and where in its line: anything else could cover the text. */
export function pictureStyle(style: unknown): string | undefined {
  const declarations = String(style ?? '').match(PICTURE_DECLARATION)
  return declarations?.map((it) => it.trim()).join('; ')
}

const PICTURE_DECLARATION =
  /(?<=^|;)\s*(?:width|height|aspect-ratio|object-fit|float|vertical-align)\s*:[^;]+/gi
