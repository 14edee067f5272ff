import type { Editor } from '@tiptap/core'

/** Sets attributes of the editing surface so that they outlast its redrawing. */
export function setSurfaceAttributes(editor: Editor, changed: Record<string, string>): void {
  const { editorProps } = editor.options
  const attributes = { ...editorProps.attributes, ...changed }
  editor.setOptions({ editorProps: { ...editorProps, attributes } })
}

/** From this many characters of HTML on, checking the spelling makes typing lag. */
const SPELLCHECK_LIMIT = 50_000

export function limitSpellCheck(editor: Editor, html: string): void {
  setSurfaceAttributes(editor, { spellcheck: String(html.length < SPELLCHECK_LIMIT) })
}

export function scrollToCentre(element?: Element | null): void {
  element?.scrollIntoView({ behavior: 'smooth', block: 'center' })
}

export function headingElements(editor: Editor): Element[] {
  return [...editor.view.dom.querySelectorAll('h1, h2, h3, h4, h5, h6')]
}
