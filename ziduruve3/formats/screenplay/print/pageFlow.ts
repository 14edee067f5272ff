import type { Element } from 'hast'
import { h } from 'hastscript'
import { PAGE_BREAK_STYLE } from '../../html/vocabulary'
import { blankLine } from './printVisitor'

export const ONLY_IN_PRINT = 'docx, fdx'

const STARTS_NUMBERING: unknown[] = ['scene-heading', 'heading', 'character-dialogue-block']

/** The pages filled so far. All heights are in millimetres. */
export class PageFlow {
  private readonly htmlNodes: Element[] = []
  private header?: Element
  private isNumbered = false
  private hasStarted = false
  private height = 0
  private isBlank = true

  constructor(
    private readonly pageHeight: number,
    readonly lineHeight: number,
  ) {}

  /** Also below blank lines: what begins a page would leave an empty one behind. */
  get isAtTop(): boolean {
    return this.isBlank
  }

  fits(height: number): boolean {
    return this.height + height <= this.pageHeight
  }

  breakPage(): void {
    this.htmlNodes.push(h('div', { style: PAGE_BREAK_STYLE, dataIgnoreRender: ONLY_IN_PRINT }))
    this.startPage()
  }

  /**
   * Leaves blank lines before something that needs `height`, or turns the page when both would
   * not fit. Returns whether it turned the page.
   */
  makeRoom(blankLines: number, height: number): boolean {
    if (!this.hasStarted) {
      this.hasStarted = true
      this.startPage()
      return false
    }
    if (!this.fits(blankLines * this.lineHeight + height)) {
      this.breakPage()
      return true
    }
    for (let line = 0; line < blankLines; line++) this.append(blankLine(), this.lineHeight)
    return false
  }

  append(element: Element, height: number): void {
    this.htmlNodes.push(element)
    this.height += height
    this.isBlank &&= element.properties.dataType === 'empty'
    this.markPageStarts(element)
  }

  finish(): Element[] {
    return this.htmlNodes
  }

  private startPage(): void {
    const properties = { dataIgnoreRender: ONLY_IN_PRINT, dataNumbered: this.isNumbered }
    this.header = h('div.header', properties)
    this.htmlNodes.push(this.header)
    this.height = 0
    this.isBlank = true
  }

  /** Page 1 is the first on which the play proper begins; a cast list before it has no number. */
  private markPageStarts(element: Element): void {
    if (this.isNumbered || !this.header) return
    this.isNumbered = STARTS_NUMBERING.includes(element.properties.dataType)
    if (this.isNumbered) this.header.properties.dataStart = true
  }
}
