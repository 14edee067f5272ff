import { type Editor, Extension } from '@tiptap/core'
import { AllSelection, TextSelection } from '@tiptap/pm/state'
import { isItem } from './wholeLines'

/**
 * From one item into another, what is left of the last one stays an item, and whole ones leave an empty one. The core
 * would make a second line of the first.
 */
function enterOverItems(editor: Editor): boolean {
  const { $from, $to } = editor.state.selection
  const item = $from.node(-1)
  if (!item || !isItem(item) || $from.sameParent($to)) return false
  const areWhole = $from.parentOffset === 0 && $to.pos === $to.end()
  if (areWhole) return editor.commands.deleteSelection()
  return editor.chain().deleteSelection().splitListItem(item.type.name).run()
}

/**
 * Shift+Down selects a line with its end, up to the start of the next one. Enter in its place leaves an empty line
 * above that one, which stays what it is. The core would do nothing, or cut a list in two.
 */
export const enterOverLines = Extension.create({
  name: 'enterOverLines',
  // Before the keys of lists, quotations and code.
  priority: 300,

  addKeyboardShortcuts: () => ({
    Enter: ({ editor }) =>
      editor.commands.command(({ state: { selection }, tr }) => {
        const { $from, $to } = selection
        const endsAtLine = $to.parentOffset === 0 && !$from.sameParent($to)
        if (!(selection instanceof TextSelection) || !endsAtLine) return false
        let { depth } = $to
        while (depth > $from.sharedDepth($to.pos) + 1 && $to.index(depth - 1) === 0) depth--
        tr.delete($from.pos, $to.before(depth))
        tr.setSelection(TextSelection.create(tr.doc, tr.mapping.map($to.pos))).scrollIntoView()
        return true
      }) || enterOverItems(editor),
  }),
})

/**
 * Where a whole list or the whole text is selected, the core finds no line to divide and does nothing. An empty line
 * takes its place.
 */
export const enterOverAll = Extension.create({
  name: 'enterOverAll',
  // After every other meaning of the key.
  priority: 1,

  addKeyboardShortcuts: () => ({
    Enter: ({ editor }) =>
      editor.commands.command(({ state: { selection }, tr }) => {
        const isText = selection instanceof TextSelection || selection instanceof AllSelection
        if (!isText || selection.empty) return false
        tr.deleteSelection().scrollIntoView()
        return true
      }),
  }),
})
