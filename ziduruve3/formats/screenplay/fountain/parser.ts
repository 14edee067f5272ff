/*
 * Turns Fountain text into a tree of screenplay nodes. The title page is split off first; then
 * notes in the body are swapped for placeholders and the rest is cut into lines. A loop classifies
 * the line at the current position and hands it to the method for its kind, which may consume
 * further lines by moving that position. Placeholders become notes again when the text of a node
 * is turned into runs. Position and lines are never reset, so a second call on the same instance
 * would not start afresh.
 */
import {
  ActionNode,
  BoneyardNode,
  CharacterNode,
  DialogueNode,
  PageBreakNode,
  RootNode,
  SceneHeadingNode,
  SectionNode,
  SynopsisNode,
  TableCellNode,
  TableNode,
  TextNode,
  TransitionNode,
  type BlockNode,
  type InlineNode,
  type ScreenplayParseResult,
} from '../syntaxTree'
import { expandTabs, processFormattableText } from './inline'
import {
  classifyLine,
  closesBoneyard,
  endsWithUnescaped,
  isParenthetical,
  isTableRow,
  opensBoneyard,
  readCue,
} from './lineKinds'
import { NotePlaceholders, unescape, withoutPlaceholders } from './placeholders'
import { splitTitlePage } from './titleBlock'

/** These stand between blank lines, which belong to them and leave no node. */
const SET_OFF_BY_BLANKS = new Set<BlockNode['type']>(['sceneHeading', 'transition', 'character'])

/** Reads Fountain text. It accepts anything. An instance serves one call. */
export class FountainParser {
  private readonly notes = new NotePlaceholders()
  private readonly root = new RootNode()
  private tokens: string[] = []
  /** The first line that has not been consumed. */
  private position = 0
  /**
   * Index of the last line that closes a boneyard, or -1 if there is none.
   */
  private lastBoneyardEnd = -1

  parse(text: string): ScreenplayParseResult {
    // "\r\r\n" counts as a single line break. A byte order mark and leading empty lines are
    // dropped, so a title page can still be found after them.
    const source = text.replace(/\r\r?\n|\r/g, '\n').replace(/^\uFEFF?\n*/, '')
    const { metadata, body } = splitTitlePage(source)
    return { metadata, root: this.parseBody(body) }
  }

  /** Reads text without a title page, such as a part of a script. */
  parseBody(body: string): RootNode {
    // Notes are hidden before the split because they may contain line breaks. Splitting an empty
    // body would give one empty line, and so a stray action.
    this.tokens = body === '' ? [] : this.notes.hideNotes(body).split('\n')
    this.lastBoneyardEnd = this.tokens.findLastIndex(closesBoneyard)
    while (this.position < this.tokens.length) {
      const node = this.readBlock()
      if (SET_OFF_BY_BLANKS.has(node.type)) {
        this.removePrevAction()
        // Skips the blank line after the block. In "a", "", "INT. HALL", "", "", "b" the blank
        // above is removed and the first one below is skipped, but the second remains as an empty
        // action.
        this.position++
      }
      this.root.children.push(node)
    }
    return this.root
  }

  private removePrevAction(): void {
    // The last node is no action when the block before was itself set off, because that one has
    // already consumed the shared blank line.
    if (this.root.children.at(-1)?.type === 'action') this.root.children.pop()
  }

  private takeWhile(belongs: (line: string) => boolean): string[] {
    // The position is already past the line being read, so this collects from the line after it.
    const start = this.position
    while (this.position < this.tokens.length && belongs(this.tokens[this.position]!)) {
      this.position++
    }
    return this.tokens.slice(start, this.position)
  }

  private formattable(text: string): InlineNode[] {
    return processFormattableText(text, this.notes)
  }

  private readBlock(): BlockNode {
    const index = this.position++
    const line = this.tokens[index]!
    switch (classifyLine(line, this.tokens[index - 1], this.tokens[index + 1])) {
      case 'forcedAction':
        return this.processAction(line.trim().slice(1), true)
      case 'table':
        return this.processTable(line)
      case 'sceneHeading':
        return this.processSceneHeading(line.trim().replace(/^\./, ''))
      case 'pageBreak':
        return new PageBreakNode()
      case 'sectionOrSynopsis':
        return this.processSectionAndSynopsis(line.trimStart())
      case 'centered':
        return this.processCentered(line.trim().slice(1, -1))
      case 'transition':
        return this.processTransition(line.trimStart())
      case 'character':
        return this.processCharacterAndDialogue(line)
      case 'action': {
        // An opening mark with no closing line after it stays an action; otherwise the boneyard
        // would swallow the rest of the script.
        const isCut = opensBoneyard(line) && index < this.lastBoneyardEnd
        return isCut ? this.processBoneyard() : this.processAction(line, false)
      }
    }
  }

  private processAction(text: string, isForced: boolean): ActionNode {
    return new ActionNode(this.formattable(expandTabs(text)), { isForced })
  }

  private processCentered(text: string): ActionNode {
    return new ActionNode(this.formattable(text.trim()), { isCentered: true })
  }

  private processTransition(text: string): TransitionNode {
    // Notes are restored but emphasis markers are not interpreted, unlike in actions.
    return new TransitionNode(this.notes.processText(text.replace(/^> /, '')))
  }

  private processTable(firstRow: string): TableNode {
    const rows = [firstRow, ...this.takeWhile(isTableRow)].map((row) =>
      row.split('\t').filter((cell) => cell !== ''),
    )
    // Shorter rows are padded to the widest: "a\t\tb\tc" has three cells, so "d\t" becomes "d" and
    // two empty ones.
    const length = rows.reduce((widest, row) => Math.max(widest, row.length), 0)
    const toCell = (text = '') => new TableCellNode(this.formattable(text.trim()))
    return new TableNode(rows.map((row) => Array.from({ length }, (_, at) => toCell(row[at]))))
  }

  private processSceneHeading(text: string): SceneHeadingNode {
    const space = text.lastIndexOf(' ')
    const word = text.slice(space + 1)
    // The number must be the last word, between two unescaped "#". A lone "#" is too short, and
    // "\#1#" starts with a backslash, so both stay in the title.
    if (word.length < 2 || !word.startsWith('#') || !endsWithUnescaped(word, '#')) {
      return new SceneHeadingNode('', this.notes.processText(text))
    }
    return new SceneHeadingNode(unescape(withoutPlaceholders(word).slice(1, -1)), [
      ...this.notes.processText(text.slice(0, Math.max(space, 0))),
      ...this.notes.processText(word).filter((run) => run.type === 'note'),
    ])
  }

  private processBoneyard(): BoneyardNode {
    const lines = this.takeWhile((line) => !closesBoneyard(line))
    // Steps over the closing line, which takeWhile left unread.
    this.position++
    const text = lines.map((line, index) => (index === 0 ? line : line.trim())).join('\n')
    return new BoneyardNode(
      this.notes
        .processText(text)
        .map((run) => (run.type === 'note' ? new TextNode(`[[${run.value}]]`) : run)),
    )
  }

  private processSectionAndSynopsis(text: string): SectionNode | SynopsisNode {
    const space = text.indexOf(' ')
    const runs = this.notes.processText(text.slice(space + 1))
    // The index of the first space equals the number of "#" marks, so "## b" gives level 2.
    return text.startsWith('=') ? new SynopsisNode(runs) : new SectionNode(space, runs)
  }

  private processCharacterAndDialogue(cue: string): CharacterNode {
    const { name, extension, isDual } = readCue(cue)
    const bare = (text: string) => unescape(withoutPlaceholders(text)).trim()
    // A speech ends at a truly empty line; one made of blanks still belongs to it.
    const lines = this.takeWhile((line) => line !== '').map((line) => this.processDialogue(line))
    const node = new CharacterNode(bare(name), bare(extension), lines)
    node.isDual = isDual
    // Name and extension are plain strings, while these runs keep the notes written in the cue.
    node.character = this.notes.processText(`${name} ${extension}`.trim())
    return node
  }

  private processDialogue(line: string): DialogueNode {
    const text = line.trim()
    if (text.startsWith('~')) {
      return new DialogueNode(this.formattable(text.slice(1)), { isLyrics: true })
    }
    return isParenthetical(text)
      ? new DialogueNode(this.formattable(text), { isParenthetical: true })
      : new DialogueNode(this.formattable(line))
  }
}
