import type { ChainedCommands, Editor } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'

/** Adds its commands to the chain; null stands for nothing to do. A missing value is "". */
export type KeyAction = (
  chain: ChainedCommands,
  values: { first: string; second: string; editor: Editor },
) => ChainedCommands | null

/** What each key of an editing operation does, by the key in lower case. */
export type KeyTable = Record<string, KeyAction>

export type KeyValue = string | number | null

/** An unknown key does nothing. One whose command the schema lacks throws before any change. */
export function runKey(
  editor: Editor,
  table: KeyTable,
  key: string,
  first?: KeyValue,
  second?: KeyValue,
): void {
  const name = key.toLowerCase()
  if (!Object.hasOwn(table, name)) return
  const values = { first: String(first ?? ''), second: String(second ?? ''), editor }
  table[name]?.(editor.chain(), values)?.run()
}

/**
 * What an update changes stays selected. The core would put the caret before a changed footnote or
 * formula, and with it the next words.
 */
export function keepSelected(editor: Editor, update: () => void): void {
  const { selection } = editor.state
  update()
  const { selection: caret, doc } = editor.state
  if (!(selection instanceof NodeSelection) || caret instanceof NodeSelection) return
  if (doc.nodeAt(selection.from)?.type === selection.node.type)
    editor.commands.setNodeSelection(selection.from)
}

const DEFAULT_TABLE_SIZE = 3

export function tableSize(text: string): number {
  const count = parseInt(text, 10)
  return count > 0 ? count : DEFAULT_TABLE_SIZE
}
