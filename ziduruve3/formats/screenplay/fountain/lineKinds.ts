/*
 * Decides what kind of block a line starts, from its own text and the lines directly before and
 * after it. Small tests for single features are combined in one ordered chain, where the first
 * match wins. Several of them strip note placeholders first, so that a hidden note does not affect
 * the result. No state is kept between calls.
 */
import { withoutPlaceholders } from './placeholders'

/** The parser reads by these tests, and the formatter asks them what it must force or escape. */
export type LineKind =
  | 'forcedAction'
  | 'table'
  | 'sceneHeading'
  | 'pageBreak'
  | 'sectionOrSynopsis'
  | 'centered'
  | 'transition'
  | 'character'
  | 'action'

const SCENE_PREFIX = /^(?:INT|EXT|EST|INT\.?\/EXT|I\/E)\.?$/i

const isBlank = (line = '') => line.trim() === ''

/** Capitals keep their ß in most German scripts: GROßMUTTER. */
function isUpperCase(text: string): boolean {
  // Upper-casing turns "ß" into "SS", so the comparison would fail if it stayed in.
  const letters = text.replaceAll('ß', '')
  return letters === letters.toUpperCase()
}

export function endsWithUnescaped(text: string, mark: string): boolean {
  if (!text.endsWith(mark)) return false
  // Pairs of backslashes escape each other, so an even count leaves the mark active: "Al\^" gives
  // false, "Al\\^" gives true.
  let backslashes = 0
  while (text[text.length - 2 - backslashes] === '\\') backslashes++
  return backslashes % 2 === 0
}

export const opensBoneyard = (line: string) => line.trim() === '/*'
export const closesBoneyard = (line: string) => line.trim() === '*/'

export function isTableRow(line: string): boolean {
  // A tab in the first column counts as indentation, not as a cell border.
  return line.indexOf('\t') > 0
}

export function hasScenePrefix(text: string): boolean {
  return SCENE_PREFIX.test(withoutPlaceholders(text.split(' ', 1).join('')))
}

export function isParenthetical(line: string): boolean {
  const text = line.trim()
  return text.startsWith('(') && text.endsWith(')')
}

export function isInCapitals(text: string): boolean {
  const bare = withoutPlaceholders(text)
  // Digits or punctuation alone are not capitals; at least one letter from A to Z is required.
  return /[a-z]/i.test(bare) && isUpperCase(bare)
}

/** A cue without its "@" and "^", cut before the parenthesised extension that ends it. */
export function splitCue(text: string): { name: string; extension: string } {
  const opening = text.endsWith(')') ? text.indexOf('(') : -1
  // Empty brackets are no extension: in "AL ()" the bracket is at 3 and the length is 5, so the
  // whole text stays the name.
  if (opening < 0 || opening >= text.length - 2) return { name: text.trim(), extension: '' }
  return { name: text.slice(0, opening).trim(), extension: text.slice(opening) }
}

export function readCue(line: string) {
  // The "^" must go first, because splitCue looks for an extension at the very end of the text.
  const isDual = endsWithUnescaped(line.trim(), '^')
  const text = isDual ? line.trim().slice(0, -1).trimEnd() : line.trim()
  const isForced = text.startsWith('@')
  return { isDual, isForced, ...splitCue(isForced ? text.slice(1) : text) }
}

function isCue(line: string): boolean {
  const { isForced, name } = readCue(line)
  return isForced || isInCapitals(name)
}

function isTransition(text: string): boolean {
  const bare = withoutPlaceholders(text)
  // The end is not trimmed, so "CUT TO: " with a trailing blank is no transition.
  return text.startsWith('> ') || (bare.endsWith('TO:') && isUpperCase(bare))
}

/** What a line is, given its neighbours. Boneyards span lines and are the parser's business. */
export function classifyLine(line: string, previous?: string, next?: string): LineKind {
  const trimmed = line.trim()
  // A missing neighbour, at either end of the text, counts as blank.
  const standsAlone = isBlank(previous) && isBlank(next)
  if (trimmed.startsWith('!')) return 'forcedAction'
  if (isTableRow(line)) return 'table'
  if (standsAlone && (/^\.(?!\.)/.test(trimmed) || hasScenePrefix(trimmed))) return 'sceneHeading'
  if (/^={3,}$/.test(trimmed)) return 'pageBreak'
  if (/^(?:#{1,3}|=) /.test(line.trimStart())) return 'sectionOrSynopsis'
  if (line.startsWith('>') && endsWithUnescaped(trimmed, '<')) return 'centered'
  if (standsAlone && isTransition(line.trimStart())) return 'transition'
  // The next line must be non-empty but may be all blanks: two spaces still count as a speech.
  if (isBlank(previous) && next && isCue(line)) return 'character'
  return 'action'
}
