import { PasteRule } from '@tiptap/core'
import { Link } from '@tiptap/extension-link'
import { Plugin, type PluginSpec, Selection } from '@tiptap/pm/state'
import { isScriptAddress } from '../../formats/html/vocabulary'
import { chosen } from '../base/chosenDefaults'
import { textAttribute } from './attributes'

/** Each takes as long as the paragraph is. Beyond them, a pasted address is a word. */
const MOST_PASTED_LINKS = 1000

const ADDRESS = /^(https?:\/\/|www\.)\S+$/i

type PasteHandler = NonNullable<NonNullable<PluginSpec<unknown>['props']>['handlePaste']>

/**
 * Words over which an address is pasted become its link, and the next words stand behind them. Another
 * address gives way to it.
 */
function linkingWords({ spec }: Plugin): Plugin {
  const handlePaste: PasteHandler = function (this: Plugin, view, event, slice) {
    const { from, to } = view.state.selection
    if (ADDRESS.test(view.state.doc.textBetween(from, to))) return false
    if (!spec.props?.handlePaste?.call(this, view, event, slice)) return false
    const { doc, tr } = view.state
    view.dispatch(tr.setSelection(Selection.near(doc.resolve(to), -1)))
    return true
  }
  return new Plugin({ ...spec, props: { ...spec.props, handlePaste } })
}

/** Any scheme but a script's will do: entries link to each other and to other applications. */
export const link = chosen(Link)
  .extend({
    addAttributes: () => ({
      href: textAttribute('href', null),
      title: textAttribute('title', null),
    }),
    addPasteRules() {
      const rules = this.parent?.() ?? []
      return rules.map(({ find, handler }) => {
        if (typeof find !== 'function') return new PasteRule({ find, handler })
        const first = (...given: Parameters<typeof find>) =>
          find(...given)?.slice(0, MOST_PASTED_LINKS)
        return new PasteRule({ find: first, handler })
      })
    },
    addProseMirrorPlugins() {
      const plugins: Plugin[] = this.parent?.() ?? []
      return plugins.map((plugin) => (plugin.props.handlePaste ? linkingWords(plugin) : plugin))
    },
  })
  .configure({
    autolink: false,
    // The library takes "home.It" for an address, too.
    shouldAutoLink: (address) => ADDRESS.test(address),
    openOnClick: false,
    HTMLAttributes: { target: null, rel: null },
    isAllowedUri: (address) => !isScriptAddress(address ?? ''),
  })
