/*
 * Checks that a screenplay survives being read and saved, in Fountain and in FDX. A parser turns
 * text into a tree and a title page, Converter turns the tree into markup, and a formatter writes
 * that markup as text again, so a failing case may lie in any of the three. Fixed cases state the
 * exact text expected; seeded scripts and noise are judged by the words they keep and by a second
 * save that must equal the first.
 */
import { describe, expect, test } from 'vitest'
import { Converter } from './converter'
import { FdxFormatter } from './fdx/formatter'
import { FdxParser } from './fdx/parser'
import { FountainFormatter } from './fountain/formatter'
import { FountainParser } from './fountain/parser'
import { ScriptGenerator, wordsIn } from './scriptGenerator'
import type { ScreenplayParseResult } from './syntaxTree'

const readFountain = (text: string) => new FountainParser().parse(text)
const readFdx = (text: string) => new FdxParser().parse(text)

/**
 * Without `source` the formatter has just the converted markup and the title page to go by. The
 * first group of tests alone hands in the text that was read, and it expects that very text back.
 */
const saveFountain = ({ root, metadata }: ScreenplayParseResult, source?: string) =>
  new FountainFormatter(source).format(new Converter().convert(root, 'edit'), metadata)

const saveFdx = ({ root, metadata }: ScreenplayParseResult) =>
  new FdxFormatter().format(new Converter().convert(root, 'view', metadata), metadata)

/**
 * Searches the array fields of a node, so a cue's own runs count as well as its lines. A note
 * counts even when empty, because its `type` holds 'note'. Table cells lie in nested arrays that
 * this does not reach, so kindsOf admits tables by their type.
 */
const hasWords = (node: object): boolean =>
  Object.entries(node).some(([key, value]) =>
    Array.isArray(value)
      ? value.some(hasWords)
      : value === 'note' || (/^(value|sceneNumber)$/.test(key) && value.trim() !== ''),
  )

/** Actions may look alike in other ways, and what is empty is not written. */
const kindsOf = ({ root }: ScreenplayParseResult) =>
  root.children
    .filter(
      (node) => /pageBreak|table/.test(node.type) || (node.type !== 'action' && hasWords(node)),
    )
    .map((node) => node.type)

const SEEDS = Array.from({ length: 600 }, (_, seed) => seed)

describe('Fountain text that is saved as it was read', () => {
  test.each([
    'INT. HOUSE - DAY #1A#\n\nRain.\n\nMARY (V.O.)\n(softly)\nHello.\n~La la\n\nCUT TO:\n',
    'A **bold** word, *a **b** c* and **_all_** of  it [[a note]] here.',
    '**bold [[note]] on** and \\*stars\\* a/\\*b\\*/c',
    '10\u00a0km away',
    '**Stop**! [[now]]! \n\\!no force',
    '# Act\n= A synopsis\n===\n>THE END<\n!INT. NOT A HEADING',
    '.OPENING \n\n@McCoy ^\n  \n\\~not sung\n\n> Fade out.\n',
    'INT. X_1 - *LATER* #1#\n\n**INES** (_V.O._)\nNo.\n\n# *One*\n= _Two_\n\n> **Three**\n',
    'INT. M\\*A\\*S\\*H \n\nSee *one and *two, or** three [[n]] **four.\n\n* * *\n\nDate: ____ By: ____',
    'F*** you, s*** it [laughs]. [sic] [[n]] \\*\n\nINT. X [NIGHT] \n\nINES\n*F** off*, [sic]\n~la _la_ [x]\n\n>*[a]*<',
    '/*\nC:\\temp [[kept]] \\[\\[open\n\\*/\n*/',
    'Open C:\\temp\\new and \\\\\\[x\\]',
    'He goes. /* INT. HALL - DAY\n\nShe waits.\n\n*/',
    '/*\nShe waits. */ He *goes* /*\n\nINT. HALL /* old \n',
    'abcd\t\tb\nabcdefghi\tc',
    'one\t\ntwo\t',
    'FADE IN:\n\n\nA road.',
    'Title: _***Big\\*Fish***_\nContact: \n   One\n   Two\n\n\nGo.',
    'Title: Alone\n\n\n',
    'See [[a\\]b\nc]].',
    'See [[a [b] c]], [[d [e]]] and \\[\\[f\\] g [[h]].',
  ])('%j', (text) => {
    expect(saveFountain(readFountain(text), text)).toBe(text)
  })
})

test.each(['# ', '= ', '> ', '. ', '!', '><', '@\n  ', '/*\n*/'])(
  'an emptied element leaves no mark: %j',
  (mark) => {
    const saved = saveFountain(readFountain(`One.\n\n${mark}\n\nTwo.`))
    // Line feeds in a row are reduced to one, so the case turns on the mark and not on how many
    // blank lines surround it.
    expect(saved.replace(/\n+/g, '\n')).toBe('One.\nTwo.')
  },
)

test.each([
  ['two** bold **end', 'two **bold** end'],
  ['_one [[note]] two _*three *', '_one [[note]] two_ *three*'],
  ['2 * 3 * 4', '2 * 3 * 4'],
  ['one /* two */ *three*', 'one /* two */ *three*'],
])('a blank at the edge of an emphasis stands outside of it: %j', (text, saved) => {
  // The blank moved out of '*three *' lands at the end of the text, hence the trim.
  expect(saveFountain(readFountain(text)).trim()).toBe(saved)
})

test('markup that is no part of a screenplay is refused', () => {
  const html = '<ul><li>one</li><li>two</li></ul>'
  expect(() => new FountainFormatter().format(html)).toThrow('Must be code, strong, em or u')
  expect(() => new FdxFormatter().format(html)).toThrow('Must be strong, em or u')
})

describe('generated scripts', () => {
  test('keep their words and elements through Fountain, and save the same twice', () => {
    for (const seed of SEEDS) {
      const script = new ScriptGenerator(seed).script()
      const first = saveFountain(script)
      const reread = readFountain(first)
      // wordsIn returns a sorted set, so this tells which words came through; kindsOf compares the
      // order of the elements. The saved text is the message shown on failure.
      expect(wordsIn(reread), first).toEqual(wordsIn(script))
      expect(kindsOf(reread), first).toEqual(kindsOf(script))
      expect(saveFountain(reread)).toBe(first)
    }
  })

  test('keep their words through FDX, and save the same twice', () => {
    for (const seed of SEEDS) {
      const script = new ScriptGenerator(seed).script()
      const first = saveFdx(script)
      const reread = readFdx(first)
      expect(wordsIn(reread), first).toEqual(wordsIn(script))
      expect(saveFdx(reread)).toBe(first)
    }
  })
})

describe('arbitrary text', () => {
  test('is read without losing a word, and its second save equals the first', () => {
    for (const seed of SEEDS) {
      const text = new ScriptGenerator(seed).noise()
      const first = saveFountain(readFountain(text))
      expect(wordsIn(first), text).toEqual(wordsIn(text))
      expect(saveFountain(readFountain(first)), text).toBe(first)
    }
  })

  test.each(['[[a', '/*\n', '/* ', '**a_', '\\', ' ', '(', '#', 'A\n', 'a:\n', '<a>'])(
    'does not stall a parser: %j many times over',
    (piece) => {
      // At this length, a parser that rescans the rest of the text at each unclosed mark would
      // take billions of steps.
      const text = `${piece.repeat(200_000)}x\n\n\nx`
      expect(readFountain(text).root.children.length).toBeGreaterThan(0)
      // Text that is no FDX document must give an empty root, not an exception.
      expect(readFdx(text).root.children).toEqual([])
    },
  )
})
