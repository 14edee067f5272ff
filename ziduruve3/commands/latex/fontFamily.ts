import type { Editor } from '@tiptap/core'
import { FONT_FAMILIES } from '../../formats/latex/vocabulary'

/** Which of LaTeX's three families the text at the selection is in. */
export function activeFontFamily(editor: Editor): string | undefined {
  if (!editor.isActive('fontFamilyTextStyle')) return undefined
  const list = String(editor.getAttributes('fontFamilyTextStyle').fontFamily)
  return [...FONT_FAMILIES.values()].find((family) => list.includes(family))
}
