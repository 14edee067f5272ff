/** The host's rules stand before the page's own style sheet, which so has the last word. */
export function overrideStyleCss(css?: string): void {
  document.getElementById('cssInject')?.replaceChildren(css ?? '')
}

export function injectLinkHead(rel?: string, type?: string, href?: string): void {
  const link = document.createElement('link')
  if (rel) link.rel = rel
  if (type) link.type = type
  if (href) link.href = href
  document.head.append(link)
}
