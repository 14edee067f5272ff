/*
 * Prints short Fountain scripts through the real parser and `ScreenplayPrinter`, with a ruler that
 * counts lines instead of measuring. Each result is squeezed into one string, so that a case shows
 * its page breaks, blank lines and start of numbering at a glance.
 */
import type { Element } from 'hast'
import { selectAll } from 'hast-util-select'
import { expect, test } from 'vitest'
import { attribute, classesOf, element, textOf } from '../../html/tree'
import { FountainParser } from '../fountain/parser'
import { ScreenplayPrinter } from './printer'
import type { Ruler } from './ruler'

/** Of paper with room for eight lines. */
const PAPER_HEIGHT = 76.2 + 1 + 8.01

const linesOf = (node: Element) => selectAll('p, h1, h2', element('div', {}, [node]))

/** Every paragraph is one line of one millimetre; a dual pair is as tall as half its lines. */
const ruler: Ruler = {
  lineHeight: 1,
  // A pair of two cues with one line each counts four lines and so measures 2. After six lines and
  // a blank one that makes nine, one too many for the page.
  calculateHeight: (node) => linesOf(node).length / (node.tagName === 'table' ? 2 : 1),
}

function describeLine(line: Element): string {
  const text = line.properties.dataContd ? 'hidden' : textOf(line)
  // The `h1` attribute holds the act title that a level-2 heading carries, giving "I>a". A blank
  // line yields an empty string and shows up as "//".
  return [attribute(line, 'h1'), text].filter(Boolean).join('>')
}

/** The pages, "|" between them and "/" between lines; "1." marks where numbering starts. */
function print(text: string, format = 'screenplay', y = PAPER_HEIGHT): string {
  const pages: string[][] = []
  const { root } = new FountainParser().parse(text)
  for (const node of new ScreenplayPrinter({ x: 0, y }, format, ruler).print(root, null)) {
    // A header opens each page. Its `dataStart` may be set by a later element of that page, but
    // the printer has finished by the time it is read here.
    if (classesOf(node).includes('header')) pages.push(node.properties.dataStart ? ['1.'] : [])
    else pages.at(-1)?.push(...linesOf(node).map(describeLine))
  }
  return pages.map((lines) => lines.join('/')).join('|')
}

/**
 * The first page takes the cue, six lines and the "(MORE)" line, eight in all; the seventh line
 * goes over under a repeated cue.
 */
const LONG_SPEECH = 'AL\n1\n2\n3\n4\n5\n6\n7'

// Each case gives the format, the script and the expected pages. The two that open with "a", "b"
// and "INT. X" differ in what follows the heading: a speech takes the heading to the next page
// along with the start of numbering, a line of action leaves it where it is.
test.each([
  ['screenplay', LONG_SPEECH, "1./AL/1/2/3/4/5/6/(MORE)|AL (CONT'D)/7"],
  ['radio-drama-us', LONG_SPEECH, "1./AL/1/2/3/4/5/6/AL/CONT'D OVER...|AL (CONT'D)/7"],
  ['dg-modern-musical', LONG_SPEECH, "1./AL/1/2/3/4/5/6/(MORE)|AL (CONT'D)/7"],
  ['dg-modern-musical', 'AL\n1\n\nAL\n2', '1./AL/1//hidden/2'],
  ['stageplay-us', 'AL\n1\n\na\n\nAL (OFF)\n2', '1./AL/1//a//AL (OFF) (Continued)/2'],
  ['unknown', "AL\n1\n\nAL (cont'd)\n2", "1./AL/1//AL (CONT'D)/2"],
  ['screenplay', 'AL\n1\n\nAL (OFF) (CONT’D)\n2', "1./AL/1//AL (OFF) (CONT'D)/2"],
  ['stageplay-us', "AL\n1\n\nAL (CONT'D)\n2", '1./AL/1//AL (Continued)/2'],
  ['screenplay', 'AL\n1\n\n===\n\nAL\n2', '1./AL/1|/AL/2'],
  ['screenplay', 'a\nb\n\nINT. X\n\nAL\n1', 'a/b|1./INT. X//AL/1'],
  ['screenplay', 'a\nb\n\nINT. X\n\nc', '1./a/b///INT. X//c'],
  ['screenplay', 'a\nb\nc\nd\ne\nf\n\nA\n1\n\nB ^\n2', 'a/b/c/d/e/f|A/B/1/2'],
  ['screenplay', '= note\n\na\n\nb', 'a//b'],
  ['tv-taped-drama-bbc', 'INT. X\n\nINT. Y', '1./INT. X|//INT. Y'],
  ['tv-three-camera-us-sitcom', 'INT. X\n\nA\n1\n\nB\n2', '1./INT. X/(A, B)//A/1|B/2'],
  ['stageplay-us', '# I\n## a\n\nAL\n1\n\n# II', '1./I/a//AL/1|II'],
  ['stageplay-uk', '# I\n## a\n\nAL\n1\n\n# II\n## b', '1./I>a//AL/1|II>b'],
  ['stageplay-us', 'a\n===\n\n# I', 'a|1.//I'],
  ['screenplay', 'a\nb\nc\nd\ne\nf\ng\nh\n\n===\ni', 'a/b/c/d/e/f/g/h|i'],
])('%s: %j', (format, text, pages) => {
  expect(print(text, format)).toBe(pages)
})

test('without paper, a script is one page', () => {
  // An explicit 0 does not trigger the default height.
  expect(print(LONG_SPEECH, 'screenplay', 0)).toBe('1./AL/1/2/3/4/5/6/7')
})

test('an element that measures nothing is printed like any other', () => {
  const { root } = new FountainParser().parse('.\n\n@\nhi')
  const printer = new ScreenplayPrinter({ x: 0, y: 297 }, 'screenplay', {
    lineHeight: 1,
    // With no height at all the page never fills, yet the last element must still be marked.
    calculateHeight: () => 0,
  })
  expect(printer.print(root, null).at(-1)?.properties).toMatchObject({ dataLastNode: true })
})
