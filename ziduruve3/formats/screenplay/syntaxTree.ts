/**
 * Defines the tree that holds a screenplay between reading and writing. A root holds blocks, most
 * blocks hold inline runs of text and notes, a speech holds its lines and a table its rows of
 * cells; the title page is a separate record beside the root. Consumers either switch on the
 * literal `type` or call `accept`, which passes the node to the matching method of a visitor.
 * Fields are mostly readonly, so a run is altered by building a new one.
 */
export interface Emphasis {
  isBold: boolean
  isItalic: boolean
  isUnderline: boolean
}

/** What only the paginator knows about a cue. */
export interface CueContext {
  /**
   * Taken from the line that stands directly under the cue, not from the speech as a whole.
   */
  isSung: boolean
  /**
   * True when the cue is set again because its speech runs over to another page.
   */
  isRepeated: boolean
}

/**
 * One method for each kind of node, with `Result` chosen by the implementer. There is none for the
 * root, and title-page line breaks share `visitText` with ordinary text.
 */
export interface FountainNodeVisitor<Result> {
  visitSceneHeading(node: SceneHeadingNode): Result
  visitText(node: TextNode | TitlePageLineBreakNode): Result
  visitNote(node: NoteNode): Result
  visitBoneyard(node: BoneyardNode): Result
  visitSection(node: SectionNode): Result
  visitSynopsis(node: SynopsisNode): Result
  visitTransition(node: TransitionNode): Result
  visitAction(node: ActionNode): Result
  visitCharacter(node: CharacterNode, context?: CueContext): Result
  visitDialogue(node: DialogueNode): Result
  visitPageBreak(node: PageBreakNode): Result
  /**
   * Gives a list, unlike the other methods, so a caller has to spread it among its own results.
   */
  visitTitlePageValue(node: TitlePageValueNode): Result[]
  visitTable(node: TableNode): Result
  visitTableCell(node: TableCellNode): Result
}

export type InlineNode = TextNode | NoteNode

/**
 * The literal `type` of each member lets a switch narrow the node. A new kind of block also needs
 * a visitor method and a decision in ScreenplayPrinter on whether and how it is laid out.
 */
export type BlockNode =
  | SceneHeadingNode
  | ActionNode
  | BoneyardNode
  | SectionNode
  | SynopsisNode
  | TransitionNode
  | CharacterNode
  | PageBreakNode
  | TableNode

abstract class FountainNode {
  abstract readonly type: string
}

abstract class FountainParentNode<Child = InlineNode> extends FountainNode {
  /**
   * The given array is kept, not copied, so a caller that changes it later changes the node. When
   * it is left out, each node gets an empty array of its own.
   */
  constructor(readonly children: Child[] = []) {
    super()
  }
}

abstract class FountainValueNode extends FountainNode {
  constructor(readonly value: string) {
    super()
  }
}

export class RootNode extends FountainParentNode<BlockNode> {
  readonly type = 'root'

  /**
   * The visitor has no method for a root; callers go through `children` themselves, as
   * ScreenplayPrinter does.
   */
  accept(): never {
    throw new Error('This method shouldnt be called in Root')
  }
}

export class TextNode extends FountainValueNode implements Emphasis {
  readonly type = 'text'
  readonly isBold: boolean
  readonly isItalic: boolean
  readonly isUnderline: boolean

  /**
   * Flags left out are false. Another TextNode can serve as `emphasis`, which is how new text
   * takes over the look of an existing run: `new TextNode('b', run)`.
   */
  constructor(value: string, emphasis: Partial<Emphasis> = {}) {
    super(value)
    this.isBold = emphasis.isBold ?? false
    this.isItalic = emphasis.isItalic ?? false
    this.isUnderline = emphasis.isUnderline ?? false
  }

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitText(this)
  }
}

/**
 * Carries no emphasis, and textOf leaves its text out.
 */
export class NoteNode extends FountainValueNode {
  readonly type = 'note'

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitNote(this)
  }
}

/**
 * The number is kept apart from the runs, so textOf on the children does not include it.
 */
export class SceneHeadingNode extends FountainParentNode {
  readonly type = 'sceneHeading'

  constructor(
    readonly sceneNumber: string,
    children?: InlineNode[],
  ) {
    super(children)
  }

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitSceneHeading(this)
  }
}

/** Text that stays in the document but is no part of the screenplay. */
export class BoneyardNode extends FountainParentNode<TextNode> {
  readonly type = 'boneyard'

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitBoneyard(this)
  }
}

/**
 * Level 1 is the outermost. The printer skips levels above 2, and formats may print no sections at
 * all.
 */
export class SectionNode extends FountainParentNode {
  readonly type = 'section'

  constructor(
    readonly level: number,
    children?: InlineNode[],
  ) {
    super(children)
  }

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitSection(this)
  }
}

export class SynopsisNode extends FountainParentNode {
  readonly type = 'synopsis'

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitSynopsis(this)
  }
}

export class TransitionNode extends FountainParentNode {
  readonly type = 'transition'

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitTransition(this)
  }
}

/** One line of action; a blank line is an action holding one empty run. */
export class ActionNode extends FountainParentNode {
  readonly type = 'action'
  readonly isCentered: boolean
  readonly isForced: boolean

  constructor(children?: InlineNode[], { isCentered = false, isForced = false } = {}) {
    super(children)
    this.isCentered = isCentered
    this.isForced = isForced
  }

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitAction(this)
  }
}

/**
 * The children are the spoken lines. `isDual` and `character` are set after construction and
 * nothing here keeps `character` in step with `name` and `extension`; a copy built from those two
 * alone starts with no displayed runs, no lines and `isDual` false. The printer compares `name` to
 * see whether a speaker continues.
 */
export class CharacterNode extends FountainParentNode<DialogueNode> {
  readonly type = 'character'
  /** The second of two who speak side by side. */
  isDual = false
  /** The cue as it is displayed: name, extension and notes. */
  character: InlineNode[] = []

  constructor(
    readonly name: string,
    readonly extension: string,
    children?: DialogueNode[],
  ) {
    super(children)
  }

  /**
   * `context` is absent when no paginator is at work, and also for dual speeches in print, so a
   * visitor must manage without it.
   */
  accept<Result>(visitor: FountainNodeVisitor<Result>, context?: CueContext): Result {
    return visitor.visitCharacter(this, context)
  }
}

export class DialogueNode extends FountainParentNode {
  readonly type = 'dialogue'
  readonly isLyrics: boolean
  readonly isParenthetical: boolean

  constructor(children?: InlineNode[], { isLyrics = false, isParenthetical = false } = {}) {
    super(children)
    this.isLyrics = isLyrics
    this.isParenthetical = isParenthetical
  }

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitDialogue(this)
  }
}

export class PageBreakNode extends FountainValueNode {
  readonly type = 'pageBreak'

  constructor() {
    super('')
  }

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitPageBreak(this)
  }
}

/**
 * `children` is always empty here, as its item type `never` demands. Code that walks a tree by
 * `children` alone passes over the cells, which are in `content`.
 */
export class TableNode extends FountainParentNode<never> {
  readonly type = 'table'

  /** Every row of `content` has the same number of cells. */
  constructor(readonly content: TableCellNode[][]) {
    super()
  }

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitTable(this)
  }
}

export class TableCellNode extends FountainParentNode {
  readonly type = 'tableCell'

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitTableCell(this)
  }
}

export class TitlePageLineBreakNode extends FountainValueNode {
  readonly type = 'titlePageLineBreak'

  constructor() {
    // The indent marks the next line as part of the same title-page value, as in 'Contact: \n
    // One\n   Two'.
    super('\n   ')
  }

  /**
   * Goes to `visitText`, so a visitor that simply writes `value` gets the break right without a
   * case for it.
   */
  accept<Result>(visitor: FountainNodeVisitor<Result>): Result {
    return visitor.visitText(this)
  }
}

export type TitlePageRun = InlineNode | TitlePageLineBreakNode

/** Where a paragraph stood on an FDX title page, so that it can be written back in its place. */
export interface TitlePagePlacement {
  alignment?: string
  /** The alignment of each empty paragraph above and below it. */
  blanksAbove: (string | undefined)[]
  /**
   * The length of the list is the number of empty paragraphs; an undefined entry still stands for
   * one.
   */
  blanksBelow: (string | undefined)[]
}

/**
 * `placement` is optional and does not pass through encodeTitlePage, so a decoded value has none.
 */
export class TitlePageValueNode extends FountainParentNode<TitlePageRun> {
  readonly type = 'titlePageValue'

  constructor(
    children?: TitlePageRun[],
    readonly placement?: TitlePagePlacement,
  ) {
    super(children)
  }

  accept<Result>(visitor: FountainNodeVisitor<Result>): Result[] {
    return visitor.visitTitlePageValue(this)
  }
}

/** Keys are as the source wrote them, in its order. */
export type TitlePage = Record<string, TitlePageValueNode>

/**
 * `metadata` may be null or a record without keys, and consumers have to accept both.
 */
export interface ScreenplayParseResult {
  metadata: TitlePage | null
  root: RootNode
}
