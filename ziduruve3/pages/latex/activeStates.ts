/*
 * Reads from a Tiptap editor which marks and nodes are active at the selection, and gathers them
 * with their attributes into one plain object. Small helpers wrap the editor's queries and supply
 * the fallbacks, so that the object has the same shape when there is no editor.
 */
import type { Editor } from '@tiptap/core'
import type { LatexActiveStates } from '@shared/frames/latex'
import { activeFontFamily } from '../../commands/latex/fontFamily'

/**
 * The order counts: the first active one is reported, so superscript wins if both are.
 */
const FONT_EFFECTS = ['superscript', 'subscript'] as const

/** Without an editor, nothing is active. */
export function readActiveStates(editor?: Editor): LatexActiveStates {
  const active = (type: string) => editor?.isActive(type) ?? false
  // Attributes are read only while their type is active. Otherwise the empty object lets the
  // fallbacks below apply, such as level 0 or an empty colour.
  const attributes = (type: string) => (active(type) && editor?.getAttributes(type)) || {}
  // Left has no flag: for it, as for a missing alignment, all three are false.
  const alignment = (align?: string) => ({
    center: align === 'center',
    justify: align === 'justify',
    right: align === 'right',
  })
  const [section, paragraph] = [attributes('section'), attributes('paragraph')]
  const inDescription = active('descriptionList')

  // The numbered attribute of a section is compared as a string, so a boolean true would count as
  // not numbered.
  return {
    bold: active('bold'),
    italic: active('italic'),
    underline: active('underline'),
    makeTitle: active('makeTitle'),
    section: {
      active: active('section'),
      level: section.level ?? 0,
      numbered: section.numbered === 'true',
      ...alignment(section.textAlign),
    },
    paragraph: {
      active: active('paragraph'),
      type: paragraph['data-type'] ?? '',
      ...alignment(paragraph.textAlign),
    },
    tableOfContents: active('tableOfContents'),
    verb: active('verb'),
    verbatim: active('verbatim'),
    blockTex: active('blockTex'),
    orderedList: active('orderedList'),
    bulletList: active('bulletList'),
    descriptionList: { active: inDescription, title: attributes('listItem').attribute ?? '' },
    textAlignEnv: active('textAlignEnv'),
    minted: active('minted'),
    lstlisting: active('lstlisting'),
    chapter: active('chapter'),
    part: active('part'),
    fontEffect: FONT_EFFECTS.find(active) ?? 'normal',
    fontFamily: (editor && activeFontFamily(editor)) ?? 'normal',
    color: attributes('colorTextStyle').color ?? '',
    highlight: attributes('highlight').color ?? '',
    fragment: active('fragment'),
    commandFragment: active('commandFragment'),
    table: active('table'),
  }
}
