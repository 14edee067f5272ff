import { type Command, type Editor, Extension } from '@tiptap/core'
import { AllSelection, TextSelection } from '@tiptap/pm/state'
import { isItem } from './wholeLines'

/**
 * From one item or block into another, what is left of the last one stays what it is, and whole items leave an empty
 * one. The core would make a second line of an item, and fail to make a paragraph of a list or quotation.
 */
function enterOverBlocks(editor: Editor): boolean {
  const { $from, $to } = editor.state.selection
  const [within, end] = [$from.node(-1), $to.node(-1)]
  if (!within || !end || $from.sameParent($to)) return false
  // A speech or scene heading is no line that could be divided.
  const isWhole = within.type.spec.isolating || end.type.spec.isolating
  const isApart = within !== end && !isWhole && !$from.parent.type.spec.code
  if (!isItem(within) && !isApart) return false
  const areWhole = isItem(within) && $from.parentOffset === 0 && $to.pos === $to.end()
  if (areWhole) return editor.commands.deleteSelection()
  const divide: Command = ({ tr, commands }) => {
    const item = tr.selection.$from.node(-1)
    return isItem(item) ? commands.splitListItem(item.type.name) : commands.splitBlock()
  }
  return editor.chain().deleteSelection().command(divide).run()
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
      }) || enterOverBlocks(editor),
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
