/*
 * Checks FDX in both directions. Reading compares a compact outline of the parsed tree; writing
 * runs Fountain text through the view form, because the formatter takes that HTML and not the
 * tree. The small helpers build the XML that both tables share.
 */
import { expect, test } from 'vitest'
import { Converter } from '../converter'
import { FountainParser } from '../fountain/parser'
import { outlineOf } from '../treeOutline'
import { FdxFormatter } from './formatter'
import { FdxParser } from './parser'

const script = (content: string, rest = '') =>
  `<FinalDraft>\n<Content>\n${content}</Content>${rest}</FinalDraft>`
const p = (type: string, text: string, attributes = '') =>
  `<Paragraph Type="${type}"${attributes}><Text>${text}</Text></Paragraph>`
const dual = (content: string) =>
  `<Paragraph Type="General"><DualDialogue>${content}</DualDialogue></Paragraph>`
const NEW_PAGE = ' StartsNewPage="Yes"'

function toFdx(fountain: string): string {
  const { root, metadata } = new FountainParser().parse(fountain)
  return new FdxFormatter().format(new Converter().convert(root, 'view', metadata), metadata)
}

// A bare "action" in an outline is the blank line put between action paragraphs. `&nbsp;` is not
// among XML's predefined entities, so that whole file counts as unreadable and gives an empty
// outline. A lone speaker in a dual dialogue is marked dual, and one of two only if second.
test.each([
  ['not XML', []],
  ['<Other/>', []],
  [script(p('Action', 'a') + p('Action', '&nbsp;')), []],
  [script(p('Action', 'a\nb') + p('Action', 'c')), ['action a', 'action b', 'action', 'action c']],
  [script(p('Action', '', NEW_PAGE) + p('Action', 'a')), ['pageBreak', 'action', 'action a']],
  [script(p('Scene Heading', 'A', `${NEW_PAGE} Number="2"`)), ['pageBreak', 'sceneHeading#2 A']],
  [script(p('Shot', 'a') + p('Dialogue', 'b')), ['action a', 'action', 'action b']],
  [
    script(dual(p('Character', 'A (V.O.)') + p('Parenthetical', '(x)') + p('Character', '(B)'))),
    ['character A|V.O.', 'dialogue:parenthetical (x)', 'character:dual (B)|'],
  ],
  [script(dual(p('Character', 'A'))), ['character:dual A|']],
  [
    script('<!-- = a [[n]] --><!--#--><!-- x\n y-->'),
    ['synopsis a {n}', 'section1', 'boneyard x\ny'],
  ],
  [
    script(
      '<Paragraph Type="Transition"><ScriptNote/><Text Style="Bold+AllCaps+Underline">a</Text></Paragraph>',
      '<TitlePage/>',
    ),
    ['transition {}<bu:a>'],
  ],
])('reads %j', (text, outline) => {
  expect(outlineOf(new FdxParser().parse(text).root)).toEqual(outline)
})

// Expected values are fragments of the output, not whole files. In "a\n\nb\n>c<" the blank line
// separates a from b, and the change of alignment separates b from c. The control character U+0001
// is not allowed in XML 1.0 and is missing from the expected text.
test.each([
  ['a\nb', '<Paragraph Type="Action"><Text>a</Text><Text>\n</Text><Text>b</Text></Paragraph>'],
  [
    'a\n\nb\n>c<',
    `${p('Action', 'a')}${p('Action', 'b')}<Paragraph Alignment="Center" Type="Action">`,
  ],
  ['a\tb\tc\nd\te\tf', '<Text>a\tb\tc</Text><Text>\n</Text><Text>d\te\tf</Text>'],
  ['= a-b\n', '<!--= a&#x2D;b-->'],
  ['a & <b\u0001', p('Action', 'a &#x26; &#x3C;b')],
  ['AL\n~a **b**', '<Text Style="Italic">a </Text><Text Style="Italic+Bold">b</Text>'],
  [
    'A\nx\n\nB ^\ny',
    dual(p('Character', 'A') + p('Dialogue', 'x') + p('Character', 'B') + p('Dialogue', 'y')),
  ],
  ['Metadata 1: Mine\n\n\n', '<Paragraph Alignment="Center"><Text>Mine</Text></Paragraph>'],
  ['Print format: x\n\n\n', '<TitlePage><Content></Content></TitlePage>'],
])('writes %j', (fountain, expected) => {
  expect(toFdx(fountain)).toContain(expected)
})
