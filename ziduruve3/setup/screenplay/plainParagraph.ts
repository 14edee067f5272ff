import type { Command } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { readFountain } from './fountainText'
import { createLine, moveCaret, moveToEndOf } from './lines'

/** The number of a scene heading stays, as Fountain writes it. */
function sceneText({ children: [title, number] }: Node) {
  const text = number?.textContent && ` #${number.textContent}#`
  const content = title!.content
  return text ? content.addToEnd(title!.type.schema.text(text)) : content
}

/**
 * Turns the caret's line into a paragraph where a speech or a scene heading holds it. The lines
 * after it come along: without a cue above them they could not stay dialogue.
 */
export const releaseLine: Command = ({ tr, dispatch }) => {
  const { $from, $to } = tr.selection
  const block = $from.node(1)
  const kind = block?.type.name
  if ((kind !== 'characterDialogueBlock' && kind !== 'sceneHeading') || $to.node(1) !== block) {
    return false
  }
  if (!dispatch) return true

  const isSpeech = kind === 'characterDialogueBlock'
  const index = isSpeech ? $from.index(1) : 0
  const kept = block.children.slice(0, index)
  // A cue is never without a line.
  if (kept.length === 1) kept.push(createLine(tr, 'dialogue'))
  const blocks = kept.length > 0 ? [block.type.create(block.attrs, kept)] : []
  const contents = isSpeech
    ? block.children.slice(index).map(({ content }) => content)
    : [sceneText(block)]
  const paragraphs = contents.map((content) => tr.doc.type.schema.node('paragraph', null, content))

  const start = $from.before(1)
  tr.replaceWith(start, $from.after(1), [...blocks, ...paragraphs])
  const isInNumber = $from.parent.type.name === 'sceneHeadingNumber'
  const offset = isInNumber ? paragraphs[0]!.content.size : $from.parentOffset
  moveCaret(tr, start + (blocks[0]?.nodeSize ?? 0) + 1 + offset)
  return true
}

/** A scene that was left out comes back as it was. */
export const releaseBoneyard: Command = ({ tr, dispatch }) => {
  const { $from, $to } = tr.selection
  const { parent } = $from
  if (parent.type.name !== 'boneyard' || !$from.sameParent($to)) return false
  if (!dispatch) return true

  const script = readFountain(parent.type.schema, parent.textContent)
  moveToEndOf(tr.replaceWith($from.before(), $from.after(), script), tr)
  return true
}
