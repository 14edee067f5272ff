/*
 * Takes a snapshot of the formats and blocks at the selection, to be read again after each change.
 */
import type { Editor } from '@tiptap/core'
import type { WordActiveStates } from '@shared/frames/word'

/**
 * Several blocks can be active at once, as enclosing nodes count too: a paragraph in a list sets
 * both. Outside a heading the level is 0, and without a text colour the colour is empty.
 */
export function readActiveStates(editor: Editor): WordActiveStates {
  const active = (type: string) => editor.isActive(type)
  const inHeading = active('heading')
  return {
    paragraph: active('paragraph'),
    table: active('table'),
    heading: { active: inHeading, level: inHeading ? editor.getAttributes('heading').level : 0 },
    blockquote: active('blockquote'),
    bulletList: active('bulletList'),
    orderedList: active('orderedList'),
    taskList: active('taskList'),
    codeBlock: active('codeBlock'),
    bold: active('bold'),
    italic: active('italic'),
    strike: active('strike'),
    underline: active('underline'),
    highlight: active('highlight'),
    color: editor.getAttributes('textStyle').color ?? '',
    code: active('code'),
    inlineTex: active('inlineTex'),
    blockTex: active('blockTex'),
    image: active('image'),
    footnote: active('footnote'),
    anchorLink: active('anchorLink'),
  }
}
