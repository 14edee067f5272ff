/*
 * Ties a suggestion to a Vue list that lives from onStart to onExit. Each call of render has its
 * own list and unmount variables, through which the handlers share it.
 */
import type { SuggestionOptions } from '@tiptap/suggestion'
import { VueRenderer } from '@tiptap/vue-3'
import SuggestionList from './SuggestionList.vue'

type TextSuggestion = SuggestionOptions<string, { id: string }>

/** The options by which a suggestion shows its items as a list under the typed text. */
export const suggestionPopup: Partial<TextSuggestion> = {
  placement: 'bottom-start',
  dismissOnOutsideClick: false,

  render() {
    let list: VueRenderer | undefined
    let unmount: (() => void) | undefined
    return {
      onStart({ editor, items, command, mount }) {
        list = new VueRenderer(SuggestionList, { editor, props: { items, command } })
        unmount = mount(list.element as HTMLElement)
      },
      onUpdate({ items, command, loading }) {
        // While loading, the items already shown stay, and only the command is renewed.
        list?.updateProps(loading ? { command } : { items, command })
      },
      // Without a mounted list the key is left to the editor.
      onKeyDown: ({ event }) => list?.ref?.onKeyDown(event) ?? false,
      onExit() {
        unmount?.()
        list?.destroy()
        list = unmount = undefined
      },
    }
  },
}
