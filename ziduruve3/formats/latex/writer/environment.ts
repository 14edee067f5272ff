import type { Element, Parents } from 'hast'

export function environment(name: string, args: string, body: string): string {
  return `\\begin{${name}}${args}\n${body}\n\\end{${name}}`
}

export function childElements(node?: Parents): Element[] {
  return [...(node?.children ?? [])].filter((child) => child.type === 'element')
}
