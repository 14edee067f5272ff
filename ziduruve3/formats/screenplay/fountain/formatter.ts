import type { Element, ElementContent } from 'hast'
import { h } from 'hastscript'
import { attribute } from '../../html/tree'
import { childElements, readBlocks, readCells, runReader, sectionMarks } from '../html/reading'
import { mergeRuns, textOf, trimRuns, trimRunsEnd, withoutEmphasis, withPlainEdges } from '../runs'
import type { InlineNode, TitlePage } from '../syntaxTree'
import { asOneLine, expandTabs, formatText, processFormattableText } from './inline'
import {
  classifyLine,
  closesBoneyard,
  hasScenePrefix,
  isInCapitals,
  isParenthetical,
  opensBoneyard,
  splitCue,
} from './lineKinds'
import { escapeBackslashes, NotePlaceholders } from './placeholders'
import { formatTitlePage, splitTitlePage, TITLE_PAGE_END } from './titleBlock'

const TAB_WIDTH = 4

const readRuns = runReader('code', 'strong', 'em', 'u')
const lineOf = (element: Element | undefined) => asOneLine(readRuns(element))

const isBlank = (node: ElementContent): boolean =>
  node.type === 'element'
    ? node.properties.dataType !== 'note' && node.children.every(isBlank)
    : node.type !== 'text' || node.value.trim() === ''

/** Other programs would print the mark that is all there is to write of it. */
function isEmptied(element: Element): boolean {
  const { dataType, forced, style } = element.properties
  return Boolean(dataType || forced || style) && isBlank(element)
}

/**
 * Other programs cut what stands between these marks, wherever they stand. Escaped, they would bring
 * it back into the script.
 */
function withCutMarks(text: string): string {
  return text.replace(/(?<=\/)\\\*|\\\*(?=\/)/g, '*')
}

/** Two brackets in a row would begin a note. */
function withBareMarkers(text: string): string {
  return text.replace(/(?<![[\]])\\([*_]|[[\]](?!\\?[[\]]))/g, '$1')
}

/**
 * Writes the editor form as Fountain text that the parser reads back as the same elements. What
 * the parser would trim is trimmed here, so that saving again changes nothing. An instance serves
 * one call of `format`.
 */
export class FountainFormatter {
  private readonly notes = new NotePlaceholders()
  private readonly lines: string[] = []
  /** Unforced actions by line number: whether one needs forcing depends on the line after it. */
  private readonly actions = new Map<number, InlineNode[]>()
  private lastBoneyardEnd = -1
  /** The number of lines there were when the last block of each kind ended. */
  private readonly ends = { setOffBlock: 0, table: -1 }
  private given: Map<string, string> | undefined

  /** `source` is the Fountain text from which the document was read, if it was. */
  constructor(private readonly source = '') {}

  format(html: string, titlePage?: TitlePage | null): string {
    for (const element of readBlocks(html)) this.consume(element)
    this.lastBoneyardEnd = this.lines.findLastIndex(closesBoneyard)
    for (const [index, runs] of this.actions) this.checkForcedAction(index, runs)
    const body = this.notes.showNotes(this.lines.join('\n'))
    const title = formatTitlePage(titlePage ?? {})
    return title ? title + body : withoutFalseTitlePage(body.replace(/^\n+/, ''))
  }

  private consume(element: Element): void {
    if (element.tagName === 'table') return this.formatTable(element)
    if (isEmptied(element)) return this.formatAction(h('p'))
    switch (element.properties.dataType) {
      case 'scene-heading':
        return this.addSetOff([this.formatSceneHeading(element)])
      case 'transition':
        return this.addSetOff([this.formatTransition(element)])
      case 'character-dialogue-block':
        return this.addSetOff(this.formatCharacterDialogueBlock(element))
      case 'boneyard':
        return this.add(['/*', ...this.formatBoneyard(element), '*/'])
      case 'synopsis':
        return this.add([`= ${this.plain(lineOf(element))}`])
      case 'heading':
        return this.add([`${sectionMarks(element)} ${this.plain(lineOf(element))}`])
      default:
        return element.properties.className ? this.add(['===']) : this.formatAction(element)
    }
  }

  private add(lines: string[]): void {
    for (const line of lines) this.lines.push(line)
  }

  /** Adds a block with a blank line on either side; two such blocks share the one between them. */
  private addSetOff(lines: string[]): void {
    if (this.lines.length !== this.ends.setOffBlock) this.lines.push('')
    this.add([...lines, ''])
    this.ends.setOffBlock = this.lines.length
  }

  /** The lines of the source that a save could write in another way, by what is read in them. */
  private readSource(): Map<string, string> {
    const known = new Map<string, string>()
    for (const line of this.notes.hideNotes(this.source).split('\n')) {
      if (!/[\\*_[\]]/.test(line)) continue
      const trimmed = line.trim()
      for (const text of [trimmed.replace(/^[!~]|^>(?=.*<$)|(?<=^>.*)<$/g, ''), trimmed, line]) {
        const given = expandTabs(text)
        known.set(this.readingOf(processFormattableText(given, this.notes)), given)
      }
    }
    return known
  }

  private readingOf(runs: InlineNode[]): string {
    return JSON.stringify(mergeRuns(runs))
  }

  private styled(runs: InlineNode[]): string {
    const text = formatText(withPlainEdges(runs), this.notes)
    if (!/[\\*_]/.test(text)) return text
    // What nobody touched must not change.
    const given = (this.given ??= this.readSource()).get(this.readingOf(runs))
    if (given !== undefined) return given
    const cut = withCutMarks(text)
    const read = (line: string) => this.readingOf(processFormattableText(line, this.notes))
    return cut === text || read(cut) === read(text) ? cut : text
  }

  /** For the elements in which the parser reads no emphasis. Other programs do, so its markers stay. */
  private plain(runs: InlineNode[]): string {
    const isInSource = (words: string) => this.source.includes(this.notes.showNotes(words))
    const text = withCutMarks(formatText(withoutEmphasis(runs), this.notes))
    if (withBareMarkers(text) === text || isInSource(text)) return text
    const words = text.split(' ').map((word) => {
      const bare = withBareMarkers(word)
      return isInSource(bare) ? bare : word
    })
    return words.join(' ')
  }

  private forced(runs: InlineNode[]): string {
    return `!${this.styled(trimRunsEnd(runs))}`
  }

  private formatAction(element: Element): void {
    const runs = lineOf(element)
    if (attribute(element, 'style').includes('center')) {
      this.lines.push(`>${this.styled(trimRuns(runs))}<`)
    } else if (attribute(element, 'forced') === 'true') {
      this.lines.push(this.forced(runs))
    } else {
      this.actions.set(this.lines.length, runs)
      this.lines.push(this.styled(runs))
    }
  }

  private checkForcedAction(index: number, runs: InlineNode[]): void {
    const { [index - 1]: previous, [index]: line = '', [index + 1]: next } = this.lines
    if (classifyLine(line, previous, next) !== 'action') this.lines[index] = this.forced(runs)
    else if (opensBoneyard(line) && index < this.lastBoneyardEnd) {
      this.lines[index] = line.replace('*', '\\*')
    }
  }

  private formatSceneHeading(element: Element): string {
    const [titleElement, numberElement] = childElements(element)
    const title = this.plain(trimRuns(lineOf(titleElement)))
      .replace(/^\./, '\\.')
      .replace(/(?<=^| )#(?:[^ ]*#)?$/, (word) => word.replaceAll('#', '\\#'))
    // The number must be one word.
    const number = this.plain(trimRuns(lineOf(numberElement))).replace(/\s+/g, '\u00a0')
    return `${hasScenePrefix(title) ? '' : '.'}${title} ${number && `#${number}#`}`
  }

  private formatTransition(element: Element): string {
    const text = this.plain(trimRuns(lineOf(element)))
    return classifyLine(text) === 'transition' && !text.startsWith('> ') ? text : `> ${text}`
  }

  private formatBoneyard(element: Element): string[] {
    return textOf(readRuns(element))
      .split('\n')
      .map((line, index) =>
        escapeBackslashes(index === 0 ? line : line.trim())
          .replace(/\[\[([^[\]\\]+)\]\]|[[\]]/g, (found, note?: string) =>
            note ? this.notes.add(note) : `\\${found}`,
          )
          .replace(/^(\s*)(?=\*\/\s*$)/, '$1\\'),
      )
  }

  private formatCharacterDialogueBlock(element: Element): string[] {
    const [cue, ...speech] = childElements(element)
    const lines = (speech.length > 0 ? speech : [undefined]).map((line) =>
      this.formatDialogue(line),
    )
    return [this.formatCharacter(cue, lines[0]), ...lines]
  }

  private formatCharacter(cue: Element | undefined, firstLine: string | undefined): string {
    const { name, extension } = splitCue(this.plain(trimRuns(lineOf(cue))))
    const text = `${name} ${extension}`.trim().replace(/\^$/, '\\^')
    const line = cue?.properties.dual === 'true' ? `${text} ^` : text
    const readsAsCue = (candidate: string) => classifyLine(candidate, '', firstLine) === 'character'
    if (isInCapitals(text) && !text.startsWith('@') && readsAsCue(line)) return line
    // Over a blank speech even a forced cue that ends in "TO:" would be a transition.
    return readsAsCue(`@${line}`) ? `@${line}` : `@${line.replaceAll(':', '\\:')}`
  }

  private formatDialogue(line: Element | undefined): string {
    const runs = lineOf(line)
    if (line?.properties.lyrics === 'true') return `~${this.styled(trimRunsEnd(runs))}`
    const text = this.styled(runs)
    // An empty line would end the speech.
    if (text === '') return '  '
    return isParenthetical(text) ? text.trim() : text.replace(/^(\s*)~/, '$1\\~')
  }

  private formatTable(table: Element): void {
    const rows = readCells(table).map((row) =>
      // A row that starts with a tab is no row, so an empty cell is a blank.
      row.map((cell) => this.styled(trimRuns(lineOf(cell))) || ' '),
    )
    if (this.lines.length === this.ends.table) this.lines.push('')
    this.add(alignTableTab(rows, (cell) => this.notes.showNotes(cell).length))
    this.ends.table = this.lines.length
  }
}

function alignTableTab(rows: string[][], lengthOf: (cell: string) => number): string[] {
  const widthOf = (cell: string) => Math.floor(lengthOf(cell) / TAB_WIDTH)
  const widths: number[] = []
  for (const row of rows) {
    row.forEach((cell, column) => (widths[column] = Math.max(widths[column] ?? 0, widthOf(cell))))
  }
  return rows.map((row) => {
    const line = widths
      .map((width, column) => {
        const cell = row[column] ?? ' '
        return cell + '\t'.repeat(width - widthOf(cell))
      })
      .join('\t')
    return line.includes('\t') ? line : `${line}\t`
  })
}

/** "Dawn: the harbour" over two empty lines would be read as a title page; a blank prevents it. */
function withoutFalseTitlePage(body: string): string {
  return splitTitlePage(body).metadata ? body.replace(TITLE_PAGE_END, '\n\n \n') : body
}
