/*
 * Checks the view form by sending Fountain text through the parser and the converter. The cases
 * cover the pairing of dual speakers, blanks and emphasis, and the lines of the title page.
 */
import { expect, test } from 'vitest'
import { Converter } from './converter'
import { FountainParser } from './fountain/parser'

function view(text: string): string {
  const { root, metadata } = new FountainParser().parse(text)
  return new Converter().convert(root, 'view', metadata)
}

test.each([
  ['A,B^', '(AB)'],
  ['A^,B^', '(AB)'],
  ['A^,B', 'AB'],
  ['A,B^,C^', '(AB)C'],
])('the view form groups the speakers %s as %s', (cues, grouping) => {
  // "A,B^" expands to two speeches, A and B^, each with the line "hi". Only pseudo-table tags and
  // names survive the stripping, which gives "(AB)".
  const html = view(cues.replaceAll(',', '\nhi\n\n') + '\nhi')
  const shape = html.replaceAll('<table data-pseudo>', '(').replaceAll('</table>', ')')
  expect(shape.replace(/<[^>]*>|hi/g, '')).toBe(grouping)
})

test.each([
  ['  x _***y***_', '<p>\u00a0 x <strong><em><u>y</u></em></strong></p>'],
  ['a *b* c  _ d_ ', '<p>a <em>b</em> c \u00a0<u>\u00a0d</u>\u00a0</p>'],
  ['INT. A [[n]]', '<p data-type="scene-heading" data-scene-no="">INT. A\u00a0</p>'],
  ['= a', '<p data-type="synopsis" data-ignore-render="docx">a</p>'],
  ['Print format: stageplay-us\n\n\n', ''],
])('the view form of %j', (text, html) => {
  expect(view(text)).toBe(html)
})

test('a title-page line stays one paragraph, whatever its emphasis', () => {
  const html = view('Title: A **B**\nCredit: by\nContact 2:\n   x\n   y\n\n\n')
  // The captured types show one entry per paragraph, so a title split by its bold part would
  // appear twice.
  const types = [...html.matchAll(/data-type="(?:metadata-)?(\w+)"/g)].map((match) => match[1])
  expect(types).toEqual(['title', 'empty', 'empty', 'credit', 'contact2', 'contact2'])
})
