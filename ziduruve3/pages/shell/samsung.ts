import type { Editor } from '@tiptap/core'

/** Some Samsung keyboards insert the whole paragraph once more along with a line feed. */
export function installSamsungWorkaround(editor: Editor): void {
  const agent = navigator.userAgent.toLowerCase()
  if (!/sm-|samsung/.test(agent) || !/android 1[234]/.test(agent)) return
  editor.view.dom.addEventListener('beforeinput', (event) => {
    const text = event.data ?? ''
    if (text.length >= 3 && text.includes('\n')) event.preventDefault()
  })
}
