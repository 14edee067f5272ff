/*
 * Reads FDX into a screenplay tree and its title page. A reader goes through the paragraphs in
 * order and remembers two things: the current speaker, who collects the dialogue that follows, and
 * whether the last item was an action, which calls for a blank line before the next. Adding any
 * node clears both, so they are set after the call. A dual dialogue is read by a reader of its
 * own.
 */
import { splitLines, textOf } from '../runs'
import {
  ActionNode,
  CharacterNode,
  DialogueNode,
  PageBreakNode,
  RootNode,
  SceneHeadingNode,
  TextNode,
  TransitionNode,
  type BlockNode,
  type InlineNode,
  type ScreenplayParseResult,
} from '../syntaxTree'
import { processComment } from './comments'
import { processChildren } from './paragraphRuns'
import { preprocessTitlePage } from './titlePage'
import { childrenNamed, isElement, parseXml, type XmlElement } from './xml'

function processLineBreak(runs: InlineNode[]): InlineNode[][] {
  // A paragraph without runs yields no line at all, not an empty one.
  return runs.length > 0 ? splitLines(runs) : []
}

function processCharacter(runs: InlineNode[]): CharacterNode {
  const cue = textOf(runs)
  const opening = cue.indexOf('(')
  const closing = cue.lastIndexOf(')')
  const node =
    opening > 0 && closing >= opening + 2
      ? new CharacterNode(cue.slice(0, opening).trim(), cue.slice(opening + 1, closing))
      : new CharacterNode(cue.trim(), '')
  // The runs keep the full cue with its emphasis, extension included.
  node.character = runs
  return node
}

/** Reads one list of paragraphs: the script's, or that of a dual dialogue. */
class ParagraphReader {
  private readonly nodes: BlockNode[] = []
  /** Whose lines a following "Dialogue" or "Parenthetical" paragraph holds. */
  private speaker?: CharacterNode
  /** FDX spaces its action paragraphs; in the tree a blank line does. */
  private followsAction = false

  read(list: XmlElement): BlockNode[] {
    for (const item of list.children) {
      if (isElement(item, 'Paragraph')) this.consume(item)
      else if (typeof item === 'object' && 'comment' in item) this.add([processComment(item)])
    }
    return this.nodes
  }

  private add(nodes: BlockNode[]): void {
    for (const node of nodes) this.nodes.push(node)
    this.speaker = undefined
    this.followsAction = false
  }

  private consume(paragraph: XmlElement): void {
    const { Type: type, Number: sceneNumber = '', StartsNewPage } = paragraph.attributes
    const runs = processChildren(paragraph)
    // Dialogue with no speaker before it falls through and is kept as action.
    if (this.speaker && (type === 'Dialogue' || type === 'Parenthetical')) {
      const kind = { isParenthetical: type === 'Parenthetical' }
      for (const line of processLineBreak(runs)) {
        this.speaker.children.push(new DialogueNode(line, kind))
      }
      return
    }

    const [dualDialogue] = childrenNamed(paragraph, 'DualDialogue')
    if (StartsNewPage === 'Yes') {
      this.add([new PageBreakNode()])
      // An empty paragraph stands for the page break alone. If it was an action, the next action
      // still gets its blank line; with text in it, the paragraph is read on as usual after the
      // break.
      if (!dualDialogue && runs.every((run) => run.value === '')) {
        this.followsAction = type === 'Action'
        return
      }
    }

    if (dualDialogue) this.add(processDualDialogue(dualDialogue))
    else if (type === 'Scene Heading') this.add([new SceneHeadingNode(sceneNumber, runs)])
    else if (type === 'Transition') this.add([new TransitionNode(runs)])
    else if (type === 'Character') this.startSpeech(processCharacter(runs))
    else this.processAction(paragraph, runs)
  }

  private startSpeech(speaker: CharacterNode): void {
    this.add([speaker])
    // Set after `add`, which would clear it.
    this.speaker = speaker
  }

  /** Also every type that the tree has no node for, such as a shot, so that its text is kept. */
  private processAction({ attributes }: XmlElement, runs: InlineNode[]): void {
    // Paragraphs "a\nb" and "c" become the actions a, b, an empty one and c: lines of one
    // paragraph stay together, and the empty node marks the border.
    if (this.followsAction) this.add([new ActionNode([new TextNode('')])])
    const isCentered = attributes.Alignment === 'Center'
    this.add(processLineBreak(runs).map((line) => new ActionNode(line, { isCentered })))
    // After a paragraph of these two types the next action follows without a blank line.
    this.followsAction = attributes.Type !== 'General' && attributes.Type !== 'End of Act'
  }
}

function processDualDialogue(list: XmlElement): BlockNode[] {
  const nodes = new ParagraphReader().read(list)
  const speakers = nodes.filter((node) => node.type === 'character')
  // With two speakers the one that opens the list stays plain and the other is dual. A single
  // speaker is dual even in first place.
  for (const speaker of speakers) speaker.isDual = speakers.length === 1 || speaker !== nodes[0]
  return nodes
}

export class FdxParser {
  /** Never throws: a file that cannot be read gives an empty screenplay. */
  parse(text: string): ScreenplayParseResult {
    // Title page and script are read inside the same block, so a failure in either gives up both.
    try {
      const [script] = childrenNamed(parseXml(text), 'FinalDraft')
      const [content] = childrenNamed(script, 'Content')
      if (!content) return { metadata: {}, root: new RootNode() }
      return {
        metadata: preprocessTitlePage(childrenNamed(script, 'TitlePage')[0]),
        root: new RootNode(new ParagraphReader().read(content)),
      }
    } catch {
      return { metadata: {}, root: new RootNode() }
    }
  }
}
