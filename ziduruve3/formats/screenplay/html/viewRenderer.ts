/*
 * Builds the view form: the title page, then the script's blocks in order, with dual speakers side
 * by side in a table. `ViewVisitor` renders the blocks and marks notes, boneyards, synopses and
 * sections to be skipped in DOCX. `ReadingVisitor` holds what the print form inherits as well.
 */
import type { Element, ElementContent } from 'hast'
import { h } from 'hastscript'
import { withoutNotes } from '../runs'
import type * as Tree from '../syntaxTree'
import { EditVisitor } from './editVisitor'
import { renderTitlePage } from './titlePageBlock'

/**
 * Changes the element in place, which works because the base method has just created it.
 */
function skippedInDocx(element: Element): Element {
  element.properties.dataIgnoreRender = 'docx'
  return element
}

export function dialogueType(line: Tree.DialogueNode): string {
  return line.isParenthetical ? 'parenthetical' : 'dialogue'
}

/** What the view and print forms share: a scene heading is one paragraph. */
export class ReadingVisitor extends EditVisitor {
  override visitSceneHeading(node: Tree.SceneHeadingNode): Element {
    const properties = { dataType: 'scene-heading', dataSceneNo: node.sceneNumber }
    // Notes are taken out here because the view's `inline` would otherwise render them.
    return h('p', properties, this.inline(withoutNotes(node.children)))
  }
}

class ViewVisitor extends ReadingVisitor {
  override visitNote(node: Tree.NoteNode): Element {
    return skippedInDocx(super.visitNote(node))
  }

  override visitBoneyard(node: Tree.BoneyardNode): Element {
    return skippedInDocx(super.visitBoneyard(node))
  }

  override visitSynopsis(node: Tree.SynopsisNode): Element {
    return skippedInDocx(super.visitSynopsis(node))
  }

  override visitSection(node: Tree.SectionNode): Element {
    return skippedInDocx(super.visitSection(node))
  }

  override visitDialogue(node: Tree.DialogueNode): Element {
    const content = this.inline(node.children)
    // A line that is both sung and parenthetical gets the parenthetical type and the `em`; the
    // print form throws on it.
    return h('p', { dataType: dialogueType(node) }, node.isLyrics ? [h('em', content)] : content)
  }
}

export class ScreenplayViewRenderer {
  private readonly visitor = new ViewVisitor()

  view(root: Tree.RootNode, titlePage: Tree.TitlePage | null): ElementContent[] {
    const elements: ElementContent[] = renderTitlePage(titlePage, this.visitor) ?? []
    // Holds the previous node if it was a speaker not yet paired. Its element is then the last one
    // in the list, so the pair can replace it. For A, B ^, C ^, the first two share a table and C
    // stands alone, still free to pair with a dual speaker after it. Any other node in between
    // clears it.
    let unpaired: Tree.CharacterNode | undefined
    for (const node of root.children) {
      if (node.type === 'character' && node.isDual && unpaired) {
        elements[elements.length - 1] = this.viewPair(unpaired, node)
        unpaired = undefined
      } else {
        elements.push(node.accept<ElementContent>(this.visitor))
        unpaired = node.type === 'character' ? node : undefined
      }
    }
    return elements
  }

  private viewPair(...speakers: Tree.CharacterNode[]): Element {
    // Renders both speakers afresh; the first one's earlier element is discarded.
    const cells = speakers.map((speaker) => h('td', [this.visitor.visitCharacter(speaker)]))
    return h('table', { dataPseudo: true }, [h('tr', cells)])
  }
}
