/*
 * Renders single nodes for print, without notes and with cues shaped by the format's `PrintRules`.
 * It does not paginate: a cue comes without its lines, so the caller has to render those through
 * `visitDialogue`.
 */
import type { Element, ElementContent } from 'hast'
import { h } from 'hastscript'
import { CENTRED } from '../html/editVisitor'
import { dialogueType, ReadingVisitor } from '../html/viewRenderer'
import { textOf, withoutNotes } from '../runs'
import type * as Tree from '../syntaxTree'
import type { PrintRules } from './printFormats'

/**
 * `PageFlow` recognises a blank line by this type when it decides whether a page is still empty.
 */
export const blankLine = () => h('p', { dataType: 'empty' })

export class PrintVisitor extends ReadingVisitor {
  constructor(private readonly rules: PrintRules) {
    super()
  }

  /**
   * Stripping notes here covers the inherited block methods too.
   */
  protected override inline(runs: Tree.InlineNode[]): ElementContent[] {
    return super.inline(withoutNotes(runs))
  }

  override visitAction(node: Tree.ActionNode): Element {
    if (textOf(node.children) === '') return blankLine()
    return h('p', { style: node.isCentered ? CENTRED : undefined }, this.inline(node.children))
  }

  override visitTransition(node: Tree.TransitionNode): Element {
    // A whole run has to match, trimmed and in any case: " Fade In: " does, "FADE IN: NOW" does
    // not.
    const fadesIn = withoutNotes(node.children).some(
      (run) => run.value.trim().toLowerCase() === 'fade in:',
    )
    const properties = { dataType: 'transition', dataSubtype: fadesIn ? 'fade-in' : '' }
    return h('p', properties, this.inline(node.children))
  }

  /** The cue alone: which lines go with it depends on where the page ends. */
  override visitCharacter(node: Tree.CharacterNode, context?: Tree.CueContext): Element {
    const { contdString, hidesContinuedCue, cueMarksSungLine } = this.rules
    // With `unlessRepeated`, a cue whose context says it is repeated stays visible.
    const hides =
      hidesContinuedCue === 'always' ||
      (hidesContinuedCue === 'unlessRepeated' && !context?.isRepeated)
    const properties = {
      dataType: 'character',
      name: node.name,
      dataContd: context && hides && node.extension.includes(contdString),
      dataLyrics: cueMarksSungLine && context?.isSung,
    }
    return h('p', properties, node.extension ? `${node.name} ${node.extension}` : node.name)
  }

  override visitDialogue(node: Tree.DialogueNode): Element {
    if (node.isLyrics && node.isParenthetical) {
      throw new Error('Cannot be lyrics and parenthetical at the same time.')
    }
    const properties = { dataType: dialogueType(node), lyrics: node.isLyrics ? 'true' : undefined }
    return h('p', properties, this.inline(node.children))
  }
}
