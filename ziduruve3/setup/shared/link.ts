import { PasteRule } from '@tiptap/core'
import { Link } from '@tiptap/extension-link'
import { isScriptAddress } from '../../formats/html/vocabulary'
import { chosen } from '../base/chosenDefaults'
import { textAttribute } from './attributes'

/** Each takes as long as the paragraph is. Beyond them, a pasted address is a word. */
const MOST_PASTED_LINKS = 1000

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
  })
  .configure({
    autolink: false,
    // The library takes "home.It" for an address, too.
    shouldAutoLink: (address) => /^(https?:\/\/|www\.)/i.test(address),
    openOnClick: false,
    HTMLAttributes: { target: null, rel: null },
    isAllowedUri: (address) => !isScriptAddress(address ?? ''),
  })
