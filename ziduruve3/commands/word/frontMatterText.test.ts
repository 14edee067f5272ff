/*
 * Edits a record read from YAML the way a host would and writes it back against the same source,
 * to show that lines without a change keep their spelling, such as a leading zero or a long
 * number.
 */
import { expect, test } from 'vitest'
import { readData, writeFrontMatter } from './frontMatterText'

const source = `# About me
phone: 0791234567   # at home
id: 12345678901234567890
version: 1.10
draft: true

bib:
  - id: a
  - id: b
    volume: 007`

const record = () => JSON.parse(JSON.stringify(readData(source, 'yaml')))

test('front matter that nobody changed is written as it was read', () => {
  expect(writeFrontMatter(record(), source)).toBe(`${source}\n`)
})

test('what cannot be read stays as it was written, and as a comment below which others are set', () => {
  const broken = 'title: A: B\n# yet\ntags: ['
  expect(writeFrontMatter({}, broken)).toBe(`${broken}\n`)
  expect(writeFrontMatter({ c: 1 }, broken)).toBe('# title: A: B\n# yet\n# tags: [\n\nc: 1\n')
})

test('a value outlives the one that it referred to', () => {
  // The alias still equals 1 and is kept, but its anchor went with a. Writing the document then
  // throws, and the plain record is written instead.
  expect(writeFrontMatter({ b: 1 }, 'a: &x 1\nb: *x')).toBe('b: 1\n')
})

test('a change of one value leaves the others as they were written', () => {
  const changed = record()
  changed.bib[1].title = 'B'
  // Item b moves to the first place, yet is matched by its id, so its volume stays 007.
  changed.bib.shift()
  delete changed.version
  changed.final = false
  expect(writeFrontMatter(changed, source)).toBe(`# About me
phone: 0791234567 # at home
id: 12345678901234567890
draft: true

bib:
  - id: b
    volume: 007
    title: B
final: False
`)
})
