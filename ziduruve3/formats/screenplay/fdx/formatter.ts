/*
 * Writes the view form's HTML as an FDX script. Blocks are consumed in order and appended to one
 * list, which is wrapped with the title page, if there is one, and serialized at the end. Two
 * steps look back at that list: action lines join the paragraph before them, and a dual speaker
 * takes the previous speech out again to pair with it. The state is never reset, so a second call
 * would repeat the first one's paragraphs.
 */
import type { Element } from 'hast'
import { attribute } from '../../html/tree'
import { childElements, readBlocks, readCells, runReader, sectionMarks } from '../html/reading'
import { mergeRuns, textOf, withoutNotes } from '../runs'
import { TextNode, type InlineNode, type TitlePage } from '../syntaxTree'
import { formatBoneyard, formatOutlineItem } from './comments'
import { formatParagraph, formatRun, type StyleOrder } from './paragraphRuns'
import { formatTitlePage } from './titlePage'
import { element, isElement, serializeXml, type XmlElement, type XmlNode } from './xml'

/** Styles are named from the outside in. A sung line is italic as a whole, and reads back so. */
const ITALIC_FIRST: StyleOrder = ['isItalic', 'isBold', 'isUnderline']

const readRuns = runReader('strong', 'em', 'u')

function formatSpeechLine(line: Element): XmlElement {
  const Type = attribute(line, 'dataType') === 'parenthetical' ? 'Parenthetical' : 'Dialogue'
  const runs = readRuns(line)
  // Notes carry no emphasis and are left out of the test. A line with no text passes it too, which
  // has no effect as there is nothing to style.
  const isItalic = withoutNotes(runs).every((run) => run.isItalic)
  return formatParagraph({ Type }, runs, isItalic ? ITALIC_FIRST : undefined)
}

function typeOf(item: XmlNode | undefined): string | undefined {
  return isElement(item, 'Paragraph') ? item.attributes.Type : undefined
}

/** Writes the view form as FDX. An instance serves one call of `format`. */
export class FdxFormatter {
  private readonly paragraphs: XmlNode[] = []
  /** The action paragraph written last, which further action lines join. */
  private action?: { paragraph: XmlElement; isEmpty: boolean; isCentered: boolean }

  format(html: string, titlePage?: TitlePage | null): string {
    for (const block of readBlocks(html)) this.consume(block)
    const parts = [element('Content', {}, this.paragraphs)]
    if (titlePage && Object.keys(titlePage).length > 0) parts.push(formatTitlePage(titlePage))
    const attributes = { DocumentType: 'Script', Template: 'No', Version: '4' }
    return serializeXml(element('FinalDraft', attributes, parts))
  }

  private add(item: XmlNode): void {
    this.paragraphs.push(item)
    // Anything added ends the joining of action lines; `formatAction` sets the field again after
    // its own call.
    this.action = undefined
  }

  private consume(block: Element): void {
    if (attribute(block, 'dataIgnoreRender').includes('fdx')) return
    if (block.tagName === 'table') return this.formatTable(block)
    const runs = () => readRuns(block)
    switch (block.properties.dataType) {
      case 'scene-heading': {
        // An empty number becomes undefined so that the attribute is left out.
        const number = attribute(block, 'dataSceneNo') || undefined
        return this.add(formatParagraph({ Number: number, Type: 'Scene Heading' }, runs()))
      }
      case 'transition':
        return this.add(formatParagraph({ Type: 'Transition' }, runs()))
      case 'character-dialogue-block':
        return this.formatCharacterDialogueBlock(block)
      case 'boneyard':
        return this.add(formatBoneyard(textOf(readRuns(childElements(block)[0]))))
      case 'synopsis':
        return this.add(formatOutlineItem('=', runs()))
      case 'heading':
        return this.add(formatOutlineItem(sectionMarks(block), runs()))
      default:
        // A block of no known type that has a class name is written as a page break, an empty
        // paragraph that starts a new page.
        return block.properties.className
          ? this.add(formatParagraph({ Type: 'Action', StartsNewPage: 'Yes' }))
          : this.formatAction(runs(), attribute(block, 'style').includes('center'))
    }
  }

  /** FDX has no tables: each row becomes an action line with tabs between its cells. */
  private formatTable(table: Element): void {
    const rows = readCells(table)
    // A pseudo-table only sets dual speeches side by side. Its speeches are consumed one by one,
    // and the pair is formed again from the second cue.
    if ('dataPseudo' in table.properties) {
      for (const speech of rows.flat().flatMap(childElements)) this.consume(speech)
      return
    }
    for (const row of rows) {
      // Every cell brings a tab before it and the first tab is cut off, so cells a, b, c give
      // "a\tb\tc".
      const runs = row.flatMap((cell) => [new TextNode('\t'), ...readRuns(cell)])
      this.formatAction(mergeRuns(runs.slice(1)), false)
    }
  }

  /** Consecutive lines of one alignment make one paragraph; an empty line ends it. */
  private formatAction(runs: InlineNode[], isCentered: boolean): void {
    const isEmpty = runs.length === 0
    // An empty paragraph only separates, so the next action line replaces it. For "a", "", "b" the
    // list goes from a to a and blank, then to a and b. Several empty lines in a row shrink to one
    // in the same way.
    if (this.action?.isEmpty) {
      this.paragraphs.pop()
    } else if (this.action?.isCentered === isCentered && !isEmpty) {
      const { children } = this.action.paragraph
      for (const run of [new TextNode('\n'), ...runs]) children.push(formatRun(run))
      return
    }
    const attributes = { Alignment: isCentered ? 'Center' : undefined, Type: 'Action' }
    const paragraph = formatParagraph(attributes, runs)
    this.add(paragraph)
    // This must come after `add`, which clears the field.
    this.action = { paragraph, isEmpty, isCentered }
  }

  private formatCharacterDialogueBlock(block: Element): void {
    const [cue, ...lines] = childElements(block)
    const speech = [
      formatParagraph({ Type: 'Character' }, readRuns(cue)),
      ...lines.map(formatSpeechLine),
    ]
    const isDual = cue?.properties.dual === 'true'
    const partner = isDual ? this.extractPreviousCharacterAndDialogue() : []
    // A dual cue with no speech directly before it is written as an ordinary speech.
    if (partner.length === 0) return speech.forEach((paragraph) => this.add(paragraph))
    const pair = element('DualDialogue', {}, [...partner, ...speech])
    this.add(element('Paragraph', { Type: 'General' }, [pair]))
  }

  private extractPreviousCharacterAndDialogue(): XmlNode[] {
    // Searches backwards past the lines of a speech to its cue. If the paragraph found is no cue,
    // or there is none, nothing is taken. A finished pair has the type "General", so a third dual
    // speaker cannot join it.
    const cue = this.paragraphs.findLastIndex(
      (item) => typeOf(item) !== 'Dialogue' && typeOf(item) !== 'Parenthetical',
    )
    return typeOf(this.paragraphs[cue]) === 'Character' ? this.paragraphs.splice(cue) : []
  }
}
