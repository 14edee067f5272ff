import type { Element } from 'hast'
import { h } from 'hastscript'
import { renderTitlePage } from '../html/titlePageBlock'
import { textOf } from '../runs'
import type * as Tree from '../syntaxTree'
import { PageFlow } from './pageFlow'
import { getPrintRules, type PrintRules } from './printFormats'
import { PrintVisitor } from './printVisitor'
import type { Ruler } from './ruler'
import { SpeechLayout } from './speeches'

/** The paper's width and height in millimetres. */
export interface PageSize {
  x: number
  y: number
}

/** The header band and the bottom margin, 1.5 inches each. */
const PAGE_MARGINS = 76.2

const UNPRINTED: (string | undefined)[] = ['synopsis', 'section', 'boneyard']

function markLastNode(elements: Element[]): Element[] {
  const marked = elements.length > 0 ? elements : [h('div')]
  marked.at(-1)!.properties.dataLastNode = true
  return marked
}

/** Lays a screenplay out page by page. An instance serves one call of `print`. */
export class ScreenplayPrinter {
  private readonly rules: PrintRules
  private readonly visitor: PrintVisitor
  private readonly flow: PageFlow
  private readonly speeches: SpeechLayout
  private blocks: Tree.BlockNode[] = []
  private lastLaidOut?: Tree.BlockNode['type']
  /** The level of the last section, while nothing but action has followed it. */
  private openSectionLevel?: number
  private actTitle = ''
  /** Action before the first scene or act, such as a cast list, keeps the body's margins. */
  private canStyle = false

  constructor(
    pageSize: PageSize,
    printFormat: string,
    private readonly ruler: Ruler,
  ) {
    this.rules = getPrintRules(printFormat)
    this.visitor = new PrintVisitor(this.rules)
    // Without paper, a script is one page as long as it needs.
    const pageHeight = pageSize.y ? pageSize.y - PAGE_MARGINS - ruler.lineHeight : Infinity
    this.flow = new PageFlow(pageHeight, ruler.lineHeight)
    this.speeches = new SpeechLayout(this.flow, this.rules, this.visitor, ruler)
  }

  print(root: Tree.RootNode, titlePage: Tree.TitlePage | null): Element[] {
    this.blocks = root.children
    this.blocks.forEach((node, index) => this.layOut(node, index))
    this.speeches.flush()
    const title = renderTitlePage(titlePage, this.visitor) ?? []
    return markLastNode([...title, ...this.flow.finish()])
  }

  private layOut(node: Tree.BlockNode, index: number): void {
    if (node.type === 'synopsis' || node.type === 'boneyard') return
    if (node.type === 'section' && (this.rules.sections === 'none' || node.level > 2)) return
    if (node.type !== 'character') this.speeches.flush()

    switch (node.type) {
      case 'section':
        return this.printSection(node)
      case 'action':
        return this.printAction(node, index)
      case 'character':
        this.speeches.add(node)
        break
      case 'sceneHeading':
        this.printSceneHeading(node, index)
        break
      case 'pageBreak':
        this.flow.breakPage()
        this.speeches.forgetLastSpeaker()
        break
      case 'transition':
        this.checkPageHeight(this.visitor.visitTransition(node), 1)
        this.speeches.forgetLastSpeaker()
        break
      case 'table':
        this.checkPageHeight(this.visitor.visitTable(node), 0)
        break
    }
    this.lastLaidOut = node.type
    this.openSectionLevel = undefined
  }

  /** Places an element, on a new page unless it fits here with `roomAfter` to spare. */
  private checkPageHeight(element: Element, blankLines: number, roomAfter = 0): void {
    const height = this.ruler.calculateHeight(element)
    if (this.flow.makeRoom(blankLines, height + roomAfter)) this.speeches.forgetLastSpeaker()
    this.flow.append(element, height)
  }

  private printSection(node: Tree.SectionNode): void {
    const usesActTitles = this.rules.sections === 'actTitles'
    if (usesActTitles && node.level === 1) {
      this.actTitle = textOf(node.children).trim()
    } else {
      const heading = this.visitor.visitSection(node)
      if (usesActTitles && this.actTitle) heading.properties.h1 = this.actTitle
      // An act and its first scene share a page.
      const sharesPage = !usesActTitles && this.openSectionLevel === (node.level === 1 ? 2 : 1)
      if (!this.flow.isAtTop && !sharesPage) this.flow.breakPage()
      this.checkPageHeight(heading, 0)
      this.speeches.forgetLastSpeaker()
      this.lastLaidOut = 'section'
    }
    this.openSectionLevel = node.level
    this.canStyle = true
  }

  private renderAction(node: Tree.ActionNode): Element {
    const element = this.visitor.visitAction(node)
    if (this.canStyle) element.properties.dataCanStyle = true
    return element
  }

  private printAction(node: Tree.ActionNode, index: number): void {
    const isBlank = textOf(node.children) === ''
    if (isBlank && UNPRINTED.includes(this.blocks[index - 1]?.type)) return
    // Past the foot of a page it would begin the next, which a page break then leaves empty.
    if (isBlank && !this.flow.fits(this.flow.lineHeight)) return
    const element = this.renderAction(node)
    if (this.rules.marksActionAfterHeading && this.openSectionLevel) {
      element.properties.dataDirectAfterHeading = true
    }
    const joinsPrevious = this.lastLaidOut === 'action' || this.lastLaidOut === 'pageBreak'
    this.checkPageHeight(element, joinsPrevious ? 0 : 1)
    this.lastLaidOut = 'action'
  }

  private printSceneHeading(node: Tree.SceneHeadingNode, index: number): void {
    this.canStyle = true
    if (this.rules.sceneStartsPage && !this.flow.isAtTop) this.flow.breakPage()
    const roomAfter = this.flow.lineHeight + this.roomToBegin(this.blocks[index + 1])
    this.checkPageHeight(this.visitor.visitSceneHeading(node), 2, roomAfter)
    this.speeches.forgetLastSpeaker()

    const cast = this.rules.listsSceneCast ? this.getCharacterNamesForCurrentScene(index) : []
    if (cast.length === 0) return
    this.checkPageHeight(h('p', { dataType: 'character-names' }, `(${cast.join(', ')})`), 0)
  }

  /** What must still fit under a scene heading, so that it is not left alone at the page's foot. */
  private roomToBegin(next: Tree.BlockNode | undefined): number {
    if (!next) return 0
    if (next.type === 'action') return this.ruler.calculateHeight(this.renderAction(next))
    return this.flow.lineHeight * (next.type === 'character' ? 3 : 1)
  }

  private getCharacterNamesForCurrentScene(headingIndex: number): string[] {
    const names = new Set<string>()
    for (let index = headingIndex + 1; index < this.blocks.length; index++) {
      const node = this.blocks[index]
      if (node?.type === 'sceneHeading') break
      if (node?.type === 'character') names.add(node.name)
    }
    return [...names]
  }
}
