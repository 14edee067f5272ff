import type { Attribute, Command } from '@tiptap/core'

/** An attribute read as the text it is. By default the editor would make 7 of "007". */
export function textAttribute(name: string, fallback: string | null = ''): Attribute {
  return { default: fallback, parseHTML: (element) => element.getAttribute(name) }
}

/** Changes the last node of the type that each range touches: for a caret, the innermost. */
export function updateInnermost(typeName: string, attributes: Record<string, unknown>): Command {
  return ({ tr }) => {
    for (const { $from, $to } of tr.selection.ranges) {
      let last: number | undefined
      tr.doc.nodesBetween($from.pos, $to.pos, ({ type }, position) => {
        if (type.name === typeName) last = position
      })
      if (last === undefined) continue
      for (const [name, value] of Object.entries(attributes)) tr.setNodeAttribute(last, name, value)
    }
    return true
  }
}
