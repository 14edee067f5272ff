/** The attribute of a break that only keeps an empty line open, and is none in the text. */
export const LINE_KEEPER = 'data-keeps-line'

/** What keeps blanks apart in HTML is an error in code that is copied back into a program. */
export const withPlainBlanks = (text: string) =>
  text.replace(/[ \u{a0}]{2,}/gu, (blanks) => ' '.repeat(blanks.length))

/** Blanks and empty lines that are shown here would collapse in other programs. */
export function keepBlanks(copy: ParentNode): void {
  for (const line of copy.querySelectorAll('p:empty')) {
    const keeper = document.createElement('br')
    keeper.setAttribute(LINE_KEEPER, '')
    line.append(keeper)
  }
  for (const child of [...copy.childNodes]) {
    // A picture that is pasted back would keep the style.
    if (!child.textContent) continue
    const element = child instanceof HTMLElement ? child : document.createElement('span')
    child.replaceWith(element)
    if (element !== child) element.append(child)
    element.style.whiteSpace = 'break-spaces'
  }
}
