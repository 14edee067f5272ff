import { Subscript } from '@tiptap/extension-subscript'
import { Superscript } from '@tiptap/extension-superscript'

/**
 * Texts from elsewhere have these, and without them "10⁵" would become "105". Nothing here writes or
 * removes them, so what is typed behind them is plain.
 */
const asFound = { inclusive: false, addKeyboardShortcuts: () => ({}) }

export const raisedText = [Superscript.extend(asFound), Subscript.extend(asFound)]
