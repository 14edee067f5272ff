/*
 * Checks how placeholder texts are split into buttons and literal text, and how scroll places are
 * counted into bands.
 */
import { expect, test } from 'vitest'
import { parsePlaceholder } from './placeholderText'
import { scrollBands } from './scrollBands'

test.each([
  ['Just text', ['Just text']],
  ['a [id|Label].', ['a ', { id: 'id', text: 'Label' }, '.']],
  [`[id|Label|${btoa('<svg/>')}]`, [{ id: 'id', text: 'Label', svg: '<svg/>' }]],
  ['[id|Label|not base64!]', [{ id: 'id', text: 'Label' }]],
  ['[word][a|b|c|d]', ['<word>', '<a|b|c|d>']],
])('the placeholder %j', (text, elements) => {
  expect(parsePlaceholder(text)).toEqual(elements)
})

test('a band of the scroll indicator is as strong as its share of the fullest', () => {
  // Four places fall into band 0, as -0.1 is raised to it. 1.2 is lowered to band 99, and one of
  // four gives 25.
  expect(scrollBands([0.5, 0.001, 0.009, -0.1, 0, 1.2])).toEqual([
    { top: 0, opacity: 100 },
    { top: 50, opacity: 25 },
    { top: 99, opacity: 25 },
  ])
})
