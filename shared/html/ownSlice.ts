/** The attribute of what was copied in the editor, which takes its pictures along in the text. */
export const OWN_SLICE = 'data-own-slice'
