/**
 * Reduces the content of a table cell to one paragraph, unless it is a single P already. Blocks
 * are walked depth first, and the lines found on the way are joined by br elements.
 */
const BLOCKS = 'p, div, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, pre, hr, table, tr, td, th'

/** A cell from elsewhere may hold several blocks. As lines they stay in it; else the table splits. */
function asOneParagraph(cell: HTMLElement): HTMLElement {
  const page = cell.ownerDocument
  const lines: Node[][] = [[]]
  const collect = (parent: Node) => {
    for (const child of parent.childNodes) {
      if (child instanceof Element && child.matches(BLOCKS)) {
        // A line begins before and after each block: a<p>b</p>c gives the lines a, b and c.
        lines.push([])
        collect(child)
        lines.push([])
      } else {
        lines.at(-1)?.push(child.cloneNode(true))
      }
    }
  }
  collect(cell)

  const paragraph = page.createElement('p')
  for (const line of lines) {
    // Blank text between blocks makes no line, but an element such as an image does.
    if (!line.some((node) => node instanceof Element || node.textContent?.trim())) continue
    if (paragraph.hasChildNodes()) paragraph.append(page.createElement('br'))
    paragraph.append(...line)
  }
  const content = page.createElement('div')
  content.append(paragraph)
  return content
}

export function cellContent(cell: HTMLElement): HTMLElement {
  const isOurs = cell.childNodes.length === 1 && cell.firstChild?.nodeName === 'P'
  return isOurs ? cell : asOneParagraph(cell)
}
