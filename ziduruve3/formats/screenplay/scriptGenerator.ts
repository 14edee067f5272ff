/*
 * Builds pseudo-random screenplay trees and raw text in which numbered words are mixed with markup
 * characters. Every choice is drawn through `below`, which moves the shared state on, so adding,
 * removing or reordering a draw changes all that follows it for a seed. The numbers let wordsIn
 * tell which words a round trip has kept.
 */
import * as Tree from './syntaxTree'

/** Everything that means something to one of the formats. */
const MARKUP = [
  ...'!.@^~#=<>*_[]\\():-&"\t'.split(''),
  ...[' ', ' ', '  ', '**', '[[', ']]', ']]>', '/*', '*/', '--', '&#x2D;', '===', '# ', '= ', '> '],
  ...['INT. ', 'CUT TO:', ' #1#', '(V.O.)', 'é', '😀'],
]

/** The numbered words in a text or a tree, each once. */
export function wordsIn(value: unknown): string[] {
  // Going through JSON lets one pattern search a string or a tree of any depth. The closing letter
  // keeps w1x from being found inside w12x, and words that touch, as in w1xw2x, still count as
  // two.
  return [...new Set(JSON.stringify(value).match(/[Ww]\d+[Xx]/g))].sort()
}

/** Awkward scripts for the round-trip tests; one seed always gives the same script. */
export class ScriptGenerator {
  /**
   * Runs on for the life of the instance, so no two words of a script share a number and a lost
   * one cannot hide behind another.
   */
  private words = 0

  constructor(private state: number) {}

  script(): Tree.ScreenplayParseResult {
    const keys = ['Title', 'Author', 'Contact'].filter(() => this.oneIn(4))
    const metadata = Object.fromEntries(keys.map((key) => [key, this.titleValue()]))
    return { metadata, root: new Tree.RootNode(this.several(12, () => this.block())) }
  }

  noise(): string {
    return this.several(40, () => this.text() + this.pick(['', '\n', '\n\n', '\n\n\n'])).join('')
  }

  private below(limit: number): number {
    // `Math.imul` keeps the low 32 bits of the product and `>>> 0` makes the sum unsigned, so the
    // division below gives a fraction from 0 up to but not including 1. Seed 0 moves to
    // 1013904223, a fraction of about 0.236, and `below(4)` returns 0.
    this.state = (Math.imul(this.state, 1664525) + 1013904223) >>> 0
    return Math.floor((this.state / 2 ** 32) * limit)
  }

  private oneIn(count: number): boolean {
    return this.below(count) === 0
  }

  private pick<Item>(items: Item[]): Item {
    return items[this.below(items.length)]!
  }

  private several<Item>(most: number, make: () => Item): Item[] {
    // `most` is inclusive and there is at least one item: `several(3, make)` gives one to three.
    return Array.from({ length: 1 + this.below(most) }, make)
  }

  private word(): string {
    return this.oneIn(2) ? `W${this.words++}X` : `w${this.words++}x`
  }

  private text(): string {
    return this.several(3, () => (this.oneIn(3) ? this.word() : this.pick(MARKUP))).join('')
  }

  private run(): Tree.TextNode {
    const emphasis = { isBold: this.oneIn(4), isItalic: this.oneIn(4), isUnderline: this.oneIn(6) }
    return new Tree.TextNode(this.text(), emphasis)
  }

  private runs(): Tree.InlineNode[] {
    if (this.oneIn(5)) return [new Tree.TextNode('')]
    return this.several(3, () => (this.oneIn(6) ? new Tree.NoteNode(this.text()) : this.run()))
  }

  private titleValue(): Tree.TitlePageValueNode {
    const rest = this.oneIn(2) ? [new Tree.TitlePageLineBreakNode(), this.run()] : []
    return new Tree.TitlePageValueNode([this.run(), new Tree.TextNode(this.word()), ...rest])
  }

  private speech(): Tree.CharacterNode {
    const line = () => new Tree.DialogueNode(this.runs(), { isLyrics: this.oneIn(5) })
    const node = new Tree.CharacterNode('', '', this.several(3, line))
    node.character = this.runs()
    node.isDual = this.oneIn(3)
    return node
  }

  private table(): Tree.TableNode {
    // Drawn once, outside of `row`, because the rows of a TableNode must be equally long.
    const length = 1 + this.below(3)
    const row = () => Array.from({ length }, () => new Tree.TableCellNode(this.runs()))
    return new Tree.TableNode(this.several(3, row))
  }

  private block(): Tree.BlockNode {
    const action = () =>
      new Tree.ActionNode(this.runs(), { isCentered: this.oneIn(6), isForced: this.oneIn(8) })
    // The list holds functions, so only the chosen block is built and uses up draws and word
    // numbers. Repeated entries are weights: speeches come up in 2 of 13 cases.
    return this.pick<() => Tree.BlockNode>([
      action,
      action,
      action,
      () => new Tree.ActionNode([new Tree.TextNode('')]),
      () => this.speech(),
      () => this.speech(),
      () => this.table(),
      () =>
        new Tree.SceneHeadingNode(this.oneIn(2) ? this.text().replaceAll('\t', '') : '', [
          this.run(),
        ]),
      () => new Tree.TransitionNode(this.runs()),
      () => new Tree.SynopsisNode(this.runs()),
      () => new Tree.SectionNode(1 + this.below(3), this.runs()),
      () =>
        new Tree.BoneyardNode([new Tree.TextNode(this.several(3, () => this.text()).join('\n'))]),
      () => new Tree.PageBreakNode(),
    ])()
  }
}
