/*
 * Turns syntax tree nodes into hast elements, one visit method to a node type. Block methods send
 * their runs through `inline`, which dispatches each one back to `visitText` or `visitNote`. Calls
 * between the methods go through `this`, so an override in a subclass also takes effect inside the
 * blocks built here. What a tag cannot express goes into attributes.
 */
import type { Element, ElementContent } from 'hast'
import { h } from 'hastscript'
import { mergeRuns, splitLines, withoutNotes } from '../runs'
import type * as Tree from '../syntaxTree'
import { protectBlanks } from './blanks'

export const CENTRED = 'text-align: center'

/** Renders the editor form. The view and print forms override it where they differ. */
export class EditVisitor implements Tree.FountainNodeVisitor<ElementContent> {
  /**
   * Blanks are protected over the whole line, not run by run: a plain "a " followed by a bold " b"
   * keeps its second blank as a no-break space.
   */
  protected inline(runs: Tree.InlineNode[]): ElementContent[] {
    return protectBlanks(mergeRuns(runs)).map((run) => run.accept<ElementContent>(this))
  }

  visitText(node: Tree.TextNode | Tree.TitlePageLineBreakNode): ElementContent {
    let content: ElementContent = { type: 'text', value: node.value }
    // A title page line break has no emphasis, so its value goes out as bare text.
    if (node.type !== 'text') return content
    if (node.isUnderline) content = h('u', [content])
    if (node.isItalic) content = h('em', [content])
    // Wrapping runs from the inside out: bold underlined text becomes `strong` around `u`.
    return node.isBold ? h('strong', [content]) : content
  }

  visitNote(node: Tree.NoteNode): Element {
    // The text sits in the attribute and the span stays empty; `runReader` gets the note back from
    // there.
    return h('span', { dataType: 'note', note: node.value })
  }

  visitSceneHeading(node: Tree.SceneHeadingNode): Element {
    return h('div', { dataType: 'scene-heading' }, [
      h('p', { dataType: 'scene-heading-title' }, this.inline(node.children)),
      h('div', { dataType: 'scene-heading-number' }, node.sceneNumber),
    ])
  }

  visitAction(node: Tree.ActionNode): Element {
    // An undefined property is left out, so plain action has neither attribute.
    const properties = {
      forced: node.isForced ? 'true' : undefined,
      style: node.isCentered ? CENTRED : undefined,
    }
    return h('p', properties, this.inline(node.children))
  }

  visitBoneyard(node: Tree.BoneyardNode): Element {
    return h('pre', { dataType: 'boneyard' }, [h('code', this.inline(node.children))])
  }

  visitPageBreak(): Element {
    return h('div.pageBreak')
  }

  visitSynopsis(node: Tree.SynopsisNode): Element {
    return h('p', { dataType: 'synopsis' }, this.inline(node.children))
  }

  visitSection(node: Tree.SectionNode): Element {
    return h(`h${node.level}`, { dataType: 'heading' }, this.inline(node.children)) as Element
  }

  visitTransition(node: Tree.TransitionNode): Element {
    return h('p', { dataType: 'transition' }, this.inline(node.children))
  }

  visitCharacter(node: Tree.CharacterNode): Element {
    // As a string, "false" is written out too, where a boolean false would drop the attribute.
    const cue = { dataType: 'character', name: node.name, dual: String(node.isDual) }
    return h('div', { dataType: 'character-dialogue-block' }, [
      h('p', cue, this.inline(node.character)),
      ...node.children.map((line) => this.visitDialogue(line)),
    ])
  }

  visitDialogue(node: Tree.DialogueNode): Element {
    const properties = { dataType: 'dialogue', lyrics: String(node.isLyrics) }
    return h('p', properties, this.inline(node.children))
  }

  visitTable(node: Tree.TableNode): Element {
    const cellsOf = (row: Tree.TableCellNode[]) => row.map((cell) => this.visitTableCell(cell))
    const rows = node.content.map((row) => h('tr', cellsOf(row)))
    return h('table', [h('tbody', rows)])
  }

  visitTableCell(node: Tree.TableCellNode): Element {
    return h('td', this.inline(node.children))
  }

  visitTitlePageValue(node: Tree.TitlePageValueNode): Element[] {
    // Gives one paragraph per line, and possibly none: a line with nothing but notes is dropped.
    return splitLines(node.children)
      .map(withoutNotes)
      .filter((line) => line.length > 0)
      .map((line) => h('p', this.inline(line)))
  }
}
