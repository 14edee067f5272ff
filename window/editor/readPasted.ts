/**
 * What the clipboard held, inert. It is in no document, where a browser would tell each of some thousand
 * nested `details` about all the others, which takes minutes.
 */
export function readPasted(html: string): Element {
  const page = document.implementation.createHTMLDocument().createElement('html')
  page.innerHTML = html
  return page.lastElementChild!
}
