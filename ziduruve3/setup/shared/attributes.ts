import type { Attribute } from '@tiptap/core'

/** An attribute read as the text it is. By default the editor would make 7 of "007". */
export function textAttribute(name: string, fallback: string | null = ''): Attribute {
  return { default: fallback, parseHTML: (element) => element.getAttribute(name) }
}
