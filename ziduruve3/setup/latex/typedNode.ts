import { type Attributes, type Command, Node, type NodeConfig } from '@tiptap/core'
import { textAttribute } from '../shared/attributes'

/** Attributes that are read as they are written, from their names and defaults. */
export function textAttributes(defaults: Record<string, string | null>): Attributes {
  return Object.fromEntries(
    Object.entries(defaults).map(([name, fallback]) => [name, textAttribute(name, fallback)]),
  )
}

/** A node whose element is known by its `data-type`: its name in kebab case. */
export function typedNode(
  name: string,
  defaults: Record<string, string | null>,
  config: Partial<NodeConfig>,
) {
  const tag = config.inline ? 'span' : 'div'
  const type = name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)
  const hole = config.content ? [0] : []
  return Node.create({
    name,
    group: config.inline ? 'inline' : 'block',
    addAttributes: () => textAttributes(defaults),
    parseHTML: () => [{ tag: `${tag}[data-type="${type}"]` }],
    renderHTML: ({ HTMLAttributes }) => [tag, { 'data-type': type, ...HTMLAttributes }, ...hole],
    ...config,
  })
}

export function insertNode(type: string, attrs: Record<string, unknown> = {}): Command {
  return ({ commands }) => commands.insertContent({ type, attrs })
}
