import { Extension, InputRule } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { ReplaceAroundStep } from '@tiptap/pm/transform'

/** "- [ ] " is how Markdown writes a task: the dash has already begun a bullet list. */
export const typedTasks = Extension.create({
  name: 'typedTasks',

  addInputRules: () => [
    new InputRule({
      find: /^\[([ x]?)\] $/,
      handler({ state: { tr, schema }, range, match }) {
        const { bulletList, taskList, taskItem } = schema.nodes
        const $typed = tr.doc.resolve(range.from)
        const list = $typed.depth > 2 ? $typed.node(-2) : null
        if (list?.type !== bulletList || $typed.index(-1) > 0) return null

        const $item = tr.delete(range.from, range.to).doc.resolve(range.from)
        const above = $item.index(-2) > 0 ? [list!.copy()] : []
        const below = $item.indexAfter(-2) < list!.childCount ? [list!.copy()] : []
        const task = taskList!.create(null, taskItem!.create({ checked: match[1] === 'x' }))
        const lists = new Slice(
          Fragment.from([...above, task, ...below]),
          above.length,
          below.length,
        )
        // Around the item's content, so that the caret stays in it, also when this is undone.
        const start = $item.before(above.length ? -1 : -2)
        const end = $item.after(below.length ? -1 : -2)
        const depth = 2 + above.length
        tr.step(new ReplaceAroundStep(start, end, $item.start(-1), $item.end(-1), lists, depth))
      },
    }),
  ],
})
