/*
 * Carries sections, synopses and boneyards through XML comments in both directions. Writing
 * encodes the characters that would break the comment or be mistaken for markup; reading
 * recognizes prefixes and notes first and decodes afterwards. That order keeps an encoded "=" or
 * "[" plain text.
 */
import { splitAtNotes, writeNote } from '../notes'
import { mergeRuns, trimRuns, withoutEmphasis } from '../runs'
import {
  BoneyardNode,
  NoteNode,
  SectionNode,
  SynopsisNode,
  TextNode,
  type BlockNode,
  type InlineNode,
} from '../syntaxTree'
import { characterReference, type XmlComment } from './xml'

// FDX has no sections, synopses or boneyards; they travel as comments with Fountain's prefixes.
const PREFIX = /^(?:= |(#{1,3})(?: |\s*$))/

// XML decodes nothing inside a comment, so the references are ours to write and to read.
const REFERENCE = /&#x(2D|26|23|3D|5B);/gi

function encode(text: string): string {
  // An XML comment may not contain "--". An ampersand is encoded only before "#x", so a literal
  // "&#x2D;" is written as "&#x26;#x2D;" and one decoding pass restores it.
  return text.replace(/-|&(?=#x)/gi, characterReference)
}

function decode(text: string): string {
  return text.replace(REFERENCE, (_, code: string) => String.fromCharCode(parseInt(code, 16)))
}

function trimLines(text: string): string {
  return text
    .split('\n')
    .map((line) => line.trim())
    .join('\n')
}

function processNoteAndText(text: string): InlineNode[] {
  return splitAtNotes(text).map((piece) =>
    piece.isNote ? new NoteNode(trimLines(decode(piece.text))) : new TextNode(decode(piece.text)),
  )
}

export function processComment({ comment }: XmlComment): BlockNode {
  const text = comment.trimStart()
  const prefix = PREFIX.exec(text)
  // "##x" has no blank after its marks and so stays a boneyard, while a bare "#" is an empty
  // section.
  if (!prefix) return new BoneyardNode([new TextNode(decode(trimLines(comment)))])
  const runs = processNoteAndText(text.slice(prefix[0].length).trimEnd())
  return prefix[1] ? new SectionNode(prefix[1].length, runs) : new SynopsisNode(runs)
}

export function formatBoneyard(text: string): XmlComment {
  const comment = encode(trimLines(text))
  const looksPrefixed = PREFIX.test(comment.trimStart())
  // A boneyard "= a" is written as "&#x3D; a", or it would come back as a synopsis.
  return { comment: looksPrefixed ? comment.replace(/[=#]/, characterReference) : comment }
}

/** A synopsis (the prefix "=") or a section (its "#" marks). */
export function formatOutlineItem(prefix: string, runs: InlineNode[]): XmlComment {
  const kept = runs.filter((run) => run.type === 'text' || run.value.trim() !== '')
  // A "[" is encoded before another "[" or at the end of a run, where it could join the brackets
  // of a following note.
  const pieces = trimRuns(mergeRuns(withoutEmphasis(kept))).map((run) =>
    run.type === 'note'
      ? writeNote(encode(trimLines(run.value)))
      : encode(run.value).replace(/\[(?=\[|$)/g, characterReference),
  )
  return { comment: `${prefix} ${pieces.join('')}` }
}
