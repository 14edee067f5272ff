/*
 * Checks the parser against two tables of inputs. The first compares the body, flattened into one
 * outline string per block, so that a row shows kind, flags and text together. The second looks at
 * the title page alone, where null means that the text has none.
 */
import { expect, test } from 'vitest'
import { outlineOf } from '../treeOutline'
import { FountainParser } from './parser'

/**
 * The parser keeps its lines and position between steps, so each case needs a new instance.
 */
const parse = (text: string) => new FountainParser().parse(text)

// Many rows pair a form that is recognised with a near miss, such as "= c" and "=a". In the
// outlines, braces enclose a note and angle brackets a run with emphasis.
test.each([
  ['', []],
  [
    'a\n\nint. hall #1[[n]]#\n\n\nb',
    ['action a', 'sceneHeading#1 int. hall{n}', 'action', 'action b'],
  ],
  ['a\nINT. HALL', ['action a', 'action INT. HALL']],
  ['a\rb\r\nc\r\r\nd', ['action a', 'action b', 'action c', 'action d']],
  ['INT.HALL\n\n..so', ['action INT.HALL', 'action', 'action ..so']],
  ['.A \\#1#', ['sceneHeading A #1#']],
  [
    '==\n===\n#### a\n=a\n## b\n= c',
    ['action ==', 'pageBreak', 'action #### a', 'action =a', 'section2 b', 'synopsis c'],
  ],
  ['> a <\n\n > b<', ['action:centered a', 'transition b<']],
  ['CUT TO:\n\nCUT TO: ', ['transition CUT TO:', 'action CUT TO: ']],
  [
    "AL (cont'd) ^\n (low) \n  \n~la",
    [
      "character:dual AL|(cont'd)",
      'dialogue:parenthetical (low)',
      'dialogue   ',
      'dialogue:lyrics la',
    ],
  ],
  [
    '@Al\\^\nhi\n\nAl\nhi\n\nAL',
    ['character Al^|', 'dialogue hi', 'action Al', 'action hi', 'action', 'action AL'],
  ],
  [
    'GROßMUTTER\nhi\n\nGroß\nhi',
    ['character GROßMUTTER|', 'dialogue hi', 'action Groß', 'action hi'],
  ],
  ['a\t\tb\tc\nd\t\n\te', ['table a,b,c/d,,', 'action     e']],
  ['/*\n a\n b [[n]]\n*/\n/*', ['boneyard  a\nb [[n]]', 'action /*']],
  ['a[[x\ny]][[]][[[z]]', ['action a{x\ny}[[]][{z}']],
  ['a /* b *c* */ *d* e/*f*/', ['action a /* b *c* */ <i:d> e/<i:f>/']],
  ['**a *b** c* \\*d\\* e_f_g ***h***', ['action <b:a ><bi:b><i: c> *d* e<u:f>g <bi:h>']],
])('reads %j', (text, outline) => {
  expect(outlineOf(parse(text).root)).toEqual(outline)
})

// A repeated key keeps its first place but takes the last value, as with "B" in the first row.
test.each([
  ['B: 1\r\nA:\n   x\n\ty\nB: 2\n\n\n', { B: ['2'], A: ['x', '\n   ', 'y'] }],
  ['\uFEFFA: 1\n\n\nbody', { A: ['1'] }],
  ['A: 1\n\nbody', null],
  ['A: 1\n\nB: 2\n\n\nbody', null],
  ['A:\n  two blanks\n\n\nbody', null],
  ['FADE IN:\n\n\nbody', null],
])('finds the title page of %j', (text, expected) => {
  const { metadata } = parse(text)
  const entries = Object.entries(metadata ?? {}).map(([key, { children }]) => [
    key,
    children.map((run) => run.value),
  ])
  // Comparing lists of entries checks the order of the keys too, which comparing objects would
  // not.
  expect(metadata && entries).toEqual(expected && Object.entries(expected))
})
