/*
 * Completes keys and values in YAML front matter. The completer finds where the word at the cursor
 * starts, and that position decides: at the very start of a line the keys are offered, further in
 * the values of the key that governs the line. CodeMirror then filters the options by what has
 * been typed.
 */
import {
  autocompletion,
  type Completion,
  type CompletionContext,
  type CompletionResult,
} from '@codemirror/autocomplete'
import { EditorState, type Text } from '@codemirror/state'

/**
 * The types are shown beside the keys. 'Boolean' also has an effect: such keys get True and False
 * as their values below.
 */
const keyTypes = {
  documentClass: 'String',
  baseDocumentClass: 'String',
  documentClassArg: 'String',
  title: 'String',
  subtitle: 'String',
  author: 'String',
  publisher: 'String',
  institute: 'String',
  date: 'String',
  license: 'String',
  edition: 'String',
  makeTitle: 'Boolean',
  tableOfContents: 'Boolean',
  headingUnnumbered: 'Boolean',
  equationNumbered: 'Boolean',
  figureNumbered: 'Boolean',
  tableNumbered: 'Boolean',
  fontPackageName: 'String',
  fontPackageArg: 'String',
  familyDefault: 'String',
  setMainFont: 'String',
  geometry: 'String',
  multiCols: 'Number',
  lineSpread: 'Number',
  noPageNo: 'Boolean',
  noIndent: 'Boolean',
  parIndent: 'String',
  parSkip: 'Boolean',
  codeBlockRenderAs: 'String',
  codeBlockLanguage: 'String',
  codeBlockLineNumbers: 'String',
  watermark: 'String',
  cover: 'String',
  coverTextColor: 'String',
  bib: 'Array',
  biblatexArg: 'String',
  professor: 'String',
  course: 'String',
  shortTitle: 'String',
  journal: 'String',
  volume: 'String',
  affiliation: 'String',
  abstract: 'String',
  leftHeader: 'String',
}

const documentClasses = 'apa7 article beamer book exam letter mla report'

/**
 * Each list is split at its blanks, so no value can contain one.
 */
const valuesByKey = new Map([
  ['documentClass', documentClasses],
  ['baseDocumentClass', documentClasses],
  ['date', '\\today'],
  ['codeBlockRenderAs', 'lstlisting verbatim minted abc chordpro mermaid'],
  ['codeBlockLineNumbers', 'left right none'],
  ['multiCols', '2 3'],
  [
    'bib',
    'id type author editor organization institution school title booktitle journal series ' +
      'volume number pages year month DOI publisher address url howpublished note',
  ],
  [
    'type',
    'article book booklet inbook incollection inproceedings manual mastersthesis misc ' +
      'phdthesis proceedings techreport unpublished',
  ],
  ...Object.entries(keyTypes)
    .filter(([, type]) => type === 'Boolean')
    .map(([key]) => [key, 'True False'] as const),
])

function complete(context: CompletionContext): CompletionResult | null {
  // The pattern also matches nothing at all, which gives an empty word at the cursor. The
  // backslash belongs to the word for the sake of \today.
  const word = context.matchBefore(/[\w\\]*/)
  // Without a typed character, the list opens only when it is asked for.
  if (!word || (!word.text && !context.explicit)) return null
  return { from: word.from, options: completionsAt(context.state.doc, word.from) }
}

/** Listed after the mode, so that the mode's own completers and snippets come first. */
export const frontMatterCompletion = [
  autocompletion({ icons: false }),
  EditorState.languageData.of(() => [{ autocomplete: complete }]),
]

/** Keys for a word that begins its line, else the values of the key that governs it. */
export function completionsAt(text: Text, wordStart: number): Completion[] {
  const line = text.lineAt(wordStart)
  if (wordStart === line.from) {
    return Object.entries(keyTypes).map(([label, detail]) => ({ label, detail }))
  }
  const key = governingKey(text, line.number)
  // A key without a list, or no key at all, gives no options.
  const values = valuesByKey.get(key)?.split(' ') ?? []
  return values.map((label) => ({ label, detail: key }))
}

/** The line's own key, else the nearest one above that is indented less; list dashes indent. */
function governingKey(text: Text, lineNumber: number): string {
  // In the lines 'bib:', '  - id: a' and '    ', the last has depth 4. The key id also stands at
  // 4, since the dash and its blank count, and is passed over as a sibling; bib at 0 is less and
  // governs.
  const depth = /^[\s-]*/.exec(text.line(lineNumber).text)?.[0].length ?? 0
  for (let number = lineNumber; number >= 1; number--) {
    const [, indent = '', key] = /^([\s-]*)(\w+)\s*:(?:\s|$)/.exec(text.line(number).text) ?? []
    // On the line itself the indent doesn't matter, as its own key always governs the value behind
    // it.
    if (key && (number === lineNumber || indent.length < depth)) return key
  }
  return ''
}
