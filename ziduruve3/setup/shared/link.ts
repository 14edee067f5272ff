import { getExtensionField, type PasteRule } from '@tiptap/core'
import { Link } from '@tiptap/extension-link'
import { Fragment, type MarkType, type Node, Slice } from '@tiptap/pm/model'
import { Plugin, type PluginSpec, Selection } from '@tiptap/pm/state'
import { isScriptAddress } from '../../formats/html/vocabulary'
import { chosen } from '../base/chosenDefaults'
import { textAttribute } from './attributes'

/** In a paragraph, each takes as long as that is. Beyond them, a pasted address is a word. */
const MOST_PASTED_LINKS = 1000

const ADDRESS = /^(https?:\/\/|www\.|rideva:\/\/view\/)\S+$/i

/** The marks of a sentence that the library takes for letters of the address before them. */
const SENTENCE_MARKS = /[“”„«»‹›…、。，！？：；؟،؛]|[‘’–—](?![\p{L}\p{N}])/gu
const withoutMarks = (text: string) => text.replace(SENTENCE_MARKS, ' ')

type PasteHandler = NonNullable<NonNullable<PluginSpec<unknown>['props']>['handlePaste']>

/**
 * Words over which an address is pasted become its link, and the next words stand behind them. Another
 * address gives way to it.
 */
function linkingWords({ spec }: Plugin): Plugin {
  const handlePaste: PasteHandler = function (this: Plugin, view, event, slice) {
    const { from, to } = view.state.selection
    if (ADDRESS.test(view.state.doc.textBetween(from, to))) return false
    // The library joins the lines, and takes two addresses for one.
    const pasted = slice.content.textBetween(0, slice.content.size, '\n', '\n')
    if (!ADDRESS.test(withoutMarks(pasted.trim()))) return false
    if (!spec.props?.handlePaste?.call(this, view, event, slice)) return false
    const { doc, tr } = view.state
    view.dispatch(tr.setSelection(Selection.near(doc.resolve(to), -1)))
    return true
  }
  return new Plugin({ ...spec, props: { ...spec.props, handlePaste } })
}

type Find = Extract<PasteRule['find'], (...given: never[]) => unknown>

/** Pasted addresses become links, unless they are some already. */
function withLinks(content: Fragment, type: MarkType, find: Find): Fragment {
  if (!content.firstChild?.isInline) {
    const inner = (node: Node) =>
      node.type.spec.code ? node : node.copy(withLinks(node.content, type, find))
    return Fragment.from(content.content.map(inner))
  }
  const text = content.content.map((node) => node.text ?? '\ufffc'.repeat(node.nodeSize)).join('')
  let end = 0
  const parts = (find(withoutMarks(text)) ?? []).slice(0, MOST_PASTED_LINKS).flatMap((found) => {
    const before = content.cut(end, found.index)
    end = found.index + found.text.length
    const mark = type.create({ href: found.data?.href })
    const address = content
      .cut(found.index, end)
      .content.map((node) =>
        type.isInSet(node.marks) ? node : node.mark(mark.addToSet(node.marks)),
      )
    return [...before.content, ...address]
  })
  return Fragment.from([...parts, ...content.cut(end).content])
}

/** The library's rule looks for what has changed, and takes "the |www.a.test/page |" to end before "e ". */
function linkingAddresses(type: MarkType, find: Find): Plugin {
  let isCopiedHere = false
  return new Plugin({
    props: {
      transformPastedHTML(html) {
        isCopiedHere = html.includes('data-pm-slice')
        return html
      },
      transformPasted(slice, { dragging }, isPlain) {
        if (dragging || (isCopiedHere && !isPlain)) return slice
        return new Slice(withLinks(slice.content, type, find), slice.openStart, slice.openEnd)
      },
    },
  })
}

/** Any scheme but a script's will do: entries link to each other and to other applications. */
export const link = chosen(Link)
  .extend({
    addAttributes: () => ({
      href: textAttribute('href', null),
      title: textAttribute('title', null),
    }),
    addProseMirrorPlugins() {
      const plugins: Plugin[] = this.parent?.() ?? []
      const [rule] = getExtensionField<() => PasteRule[]>(Link, 'addPasteRules', this)()
      return [
        ...plugins.map((plugin) => (plugin.props.handlePaste ? linkingWords(plugin) : plugin)),
        linkingAddresses(this.type, rule!.find as Find),
      ]
    },
  })
  .configure({
    autolink: false,
    protocols: ['rideva'],
    // The library takes "home.It" for an address, too.
    shouldAutoLink: (address) => ADDRESS.test(address),
    openOnClick: false,
    HTMLAttributes: { target: null, rel: null },
    isAllowedUri: (address) => !isScriptAddress(address ?? ''),
  })
