// What each id of `insert` and `update` does to the document.
import type { Editor } from '@tiptap/core'
import { storedAddress } from '../../setup/latex/imageAddress'
import { type KeyAction, type KeyTable, tableSize } from '../keyTable'
import {
  behindWords,
  belowTable,
  besideNode,
  INSERTIONS as WORD_INSERTIONS,
  isEmbedded,
} from '../word/editingKeys'
import { UPDATES as WORD_UPDATES } from '../word/editingKeys'

/**
 * The names under which a label may be inserted; with another name the insertion does nothing.
 */
const LABEL_NAMES = ['label', 'ref', 'eqref', 'autoref']

/** The members of a JSON object as texts; null when the text is no such object. */
function readOptions(json: string): Record<string, string | undefined> | null {
  // Malformed text makes JSON.parse throw and a parsed null makes Object.entries throw, so both
  // end in the catch.
  try {
    const members = Object.entries(JSON.parse(json))
    // {"row":4,"col":null} becomes row "4" and col "", so callers deal with texts alone.
    return Object.fromEntries(members.map(([name, value]) => [name, String(value ?? '')]))
  } catch {
    return null
  }
}

/**
 * Null means unreadable JSON, the empty text included, and makes the caller do nothing. A missing
 * member is no failure and becomes an empty text.
 */
function readCitation(json: string) {
  const options = readOptions(json)
  if (!options) return null
  // Picking the three members drops others, which matters for the update: it spreads the result
  // straight into the node's attributes.
  const { id = '', prefix = '', suffix = '' } = options
  return { id, prefix, suffix }
}

/**
 * Insertion and update both go through here, so that an image's address is stored in the same form
 * either way.
 */
const imageSource = (src: string, editor: Editor) =>
  storedAddress(src, editor.storage.image.baseUrl)

/**
 * Keys must be in lower case, because runKey lowers the id before the lookup. The exclamation
 * marks only satisfy the type checker: if the word table lost such an entry, runKey would silently
 * do nothing for it.
 */
export const INSERTIONS: KeyTable = {
  blocktex: WORD_INSERTIONS.blocktex!,
  tex: WORD_INSERTIONS.tex!,
  a: WORD_INSERTIONS.a!,
  pagebreak: WORD_INSERTIONS.pagebreak!,
  content: WORD_INSERTIONS.content!,
  newpage: (chain) => behindWords(chain).setNewPage(),
  maketitle: (chain) => behindWords(chain).insertMakeTitle(),
  tableofcontents: (chain) => behindWords(chain).insertTableOfContents(),
  figure: (chain) => behindWords(chain).insertFigure(),
  lstlisting: (chain, { first, second }) =>
    belowTable(chain).insertLstlisting(first, second || 'text'),
  minted: (chain, { first, second }) => belowTable(chain).insertMinted(first, second || 'text'),
  command: (chain, { first }) => besideNode(chain).insertCommand(first || 'footnote'),
  environment: (chain, { first }) => besideNode(chain).insertEnvironment(first || 'quotation'),
  // A symbol has no default, so an empty value ends in null and nothing runs.
  symbol: (chain, { first }) => (first ? besideNode(chain).insertSymbol(first) : null),
  group: (chain, { first }) => besideNode(chain).insertGroup(first || '{}'),
  vskip: (chain, { first, second }) => besideNode(chain).insertVskip(first, second || 'pt'),
  def: (chain, { first, second }) => besideNode(chain).insertDef(first || '\\yourcommand', second),
  label(chain, { first, second }) {
    // The first value is the name and the second the raw text; the update of a label takes them
    // the other way round.
    const name = first || 'label'
    if (!LABEL_NAMES.includes(name)) return null
    return besideNode(chain).insertLabel(name, second || 'fig:image_label')
  },
  img(chain, { first, editor }) {
    // The update of an image refuses the same addresses, so a change to this rule belongs in both
    // places.
    if (isEmbedded(first)) return null
    return besideNode(chain).setImage({ src: imageSource(first || 'image path', editor) })
  },
  fragment(chain, { first: kind, second }) {
    // The second value is a plain name for an environment but JSON for a command. For another kind
    // the options stay null and nothing is inserted.
    if (kind === 'environment') return belowTable(chain).insertFragment(second || 'letter')
    const options = kind === 'command' ? readOptions(second) : null
    if (!options) return null
    // The argument count falls back to 1 when it is missing, zero or no number: "2" gives 2, while
    // "" gives 0 and "x" gives NaN, and both end as 1.
    return belowTable(chain).insertCommandFragment(
      options.name || 'closing',
      Number(options.argNum) || 1,
    )
  },
  citation(chain, { first, second }) {
    const cited = readCitation(second)
    if (!cited) return null
    return besideNode(chain).insertLatexCitation(
      first || 'cite',
      cited.id,
      cited.prefix,
      cited.suffix,
    )
  },
  table(chain, { first, second }) {
    // An empty second value counts as an empty object and leads to the default of 3 by 3;
    // {"row":"5"} gives 5 rows and 3 columns. Unreadable JSON inserts nothing.
    const size = readOptions(second || '{}')
    if (!size) return null
    const [row, col] = [tableSize(size.row ?? ''), tableSize(size.col ?? '')]
    return besideNode(chain).insertLatexTable({ name: first || 'tabular', row, col })
  },
}

/** Nothing happens without a first value. */
function change(type: string, read: (first: string, second: string) => object | null): KeyAction {
  return (chain, { first, second }) => {
    // The reader may return null as well, as the one for citations does for unreadable JSON; the
    // chain is then left without a command.
    const attributes = first ? read(first, second) : null
    return attributes && chain.updateAttributes(type, attributes)
  }
}

export const UPDATES: KeyTable = {
  a: WORD_UPDATES.a!,
  blocktex: WORD_UPDATES.blocktex!,
  tex: WORD_UPDATES.tex!,
  mathlabel: change('blockTex', (rawlabel) => ({ rawlabel })),
  command: change('command', (command) => ({ command })),
  environment: change('environment', (environment) => ({ environment })),
  group: change('group', (group) => ({ group })),
  label: change('label', (raw, name) => ({ raw, name: name || 'label' })),
  vskip: change('vskip', (sizing, unit) => ({ sizing, unit: unit || 'pt' })),
  def: change('def', (token, raw) => ({ token, raw })),
  li: change('listItem', (attribute) => ({ attribute })),
  table: change('table', (attribute) => ({ attribute })),
  lstlisting: change('lstlisting', (content, language) => ({
    content,
    language: language || 'text',
  })),
  minted: change('minted', (content, language) => ({
    content,
    language: language.toLowerCase() || 'text',
  })),
  citation: change('citation', (name, json) => {
    const cited = readCitation(json)
    return cited && { name, ...cited }
  }),
  // The options are written even when they are empty, which clears the former ones, whereas an
  // empty address leaves the whole image as it is.
  img: (chain, { first, second: attribute, editor }) =>
    first && !isEmbedded(first)
      ? chain.updateAttributes('image', { src: imageSource(first, editor), attribute })
      : null,
  // Unlike the entries made by `change`, this one and the next pass an empty value on to their
  // command.
  fragment: (chain, { first: attribute }) => chain.updateFragment({ attribute }),
  commandfragment: (chain, { first: attribute }) => chain.updateCommandFragment({ attribute }),
}
