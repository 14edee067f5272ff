import { Link } from '@tiptap/extension-link'
import { isScriptAddress } from '../../formats/html/vocabulary'
import { chosen } from '../base/chosenDefaults'
import { textAttribute } from './attributes'

/** Any scheme but a script's will do: entries link to each other and to other applications. */
export const link = chosen(Link)
  .extend({
    addAttributes: () => ({
      href: textAttribute('href', null),
      title: textAttribute('title', null),
    }),
  })
  .configure({
    autolink: false,
    // The library takes "home.It" for an address, too.
    shouldAutoLink: (address) => /^(https?:\/\/|www\.)/i.test(address),
    openOnClick: false,
    HTMLAttributes: { target: null, rel: null },
    isAllowedUri: (address) => !isScriptAddress(address ?? ''),
  })
