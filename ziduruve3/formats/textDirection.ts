/** Hebrew, Arabic and their neighbours, with their presentation forms. */
const RIGHT_TO_LEFT = '\\u0590-\\u08FF\\uFB1D-\\uFDFF\\uFE70-\\uFEFC'
const BEGINS_RIGHT_TO_LEFT = new RegExp(`^\\P{L}*[${RIGHT_TO_LEFT}]`, 'u')

/** As a browser decides where nothing else is said: by the first letter. */
export function beginsRightToLeft(text: string): boolean {
  return BEGINS_RIGHT_TO_LEFT.test(text)
}
