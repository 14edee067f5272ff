/*
 * Wraps source in an environment and picks the elements among a node's children.
 */
import type { Element, Parents } from 'hast'
import { hideEndMarkers, trimLines } from '../sourceText'

export function environment(name: string, args: string, body: string): string {
  return `\\begin{${name}}${args}\n${body}\n\\end{${name}}`
}

export function listing(name: string, args: string, text: string): string {
  return environment(name, args, hideEndMarkers(name, trimLines(text)))
}

/**
 * A missing node gives an empty list; text and comments are dropped.
 */
export function childElements(node?: Parents): Element[] {
  return [...(node?.children ?? [])].filter((child) => child.type === 'element')
}
