import { Link } from '@tiptap/extension-link'
import { isScriptAddress } from '../../formats/html/vocabulary'
import { textAttribute } from './attributes'

/** Any scheme but a script's will do: entries link to each other and to other applications. */
export const link = Link.extend({
  addAttributes: () => ({ href: textAttribute('href', null), title: textAttribute('title', null) }),
}).configure({
  autolink: false,
  openOnClick: false,
  HTMLAttributes: { target: null, rel: null },
  isAllowedUri: (address) => !isScriptAddress(address ?? ''),
})
