const UNQUOTABLE = 'h1, h2, h3, h4, h5, h6, ul, ol, pre, hr, table, div.pageBreak, div[data-type]'

/**
 * A quotation holds only paragraphs and quotations. One from elsewhere is closed before any other
 * block and opened again after it. Left to the parser, the rest would lose its quotation, and an
 * empty one would stay behind.
 */
export function splitQuotations(root: HTMLElement): HTMLElement {
  // Innermost first, so that a block passes through every level.
  for (const quotation of [...root.querySelectorAll('blockquote')].toReversed()) {
    if (quotation.querySelector(UNQUOTABLE)) quotation.replaceWith(...partsOf(quotation))
  }
  return root
}

/** The same for markup; any that has nothing to split is given back untouched. */
export function withSplitQuotations(html: string): string {
  if (!/<blockquote/i.test(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  return body.querySelector(`blockquote :is(${UNQUOTABLE})`)
    ? splitQuotations(body).innerHTML
    : html
}

function partsOf(quotation: Element): Element[] {
  const parts: Element[] = []
  let open: Element | undefined
  for (const child of [...quotation.childNodes]) {
    if (
      child instanceof Element &&
      (child.matches(UNQUOTABLE) || child.querySelector(UNQUOTABLE))
    ) {
      parts.push(child)
      open = undefined
    } else {
      if (!open) {
        open = quotation.cloneNode() as Element
        parts.push(open)
      }
      open.append(child)
    }
  }
  return parts.filter((part) => !isEmptyQuotation(part))
}

function isEmptyQuotation(part: Element): boolean {
  return part.matches('blockquote:not(:has(img, [data-type]))') && !part.textContent.trim()
}
