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
