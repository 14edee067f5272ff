import type { Editor } from '@tiptap/core'
import { watch } from 'vue'
import { movableItemType } from '../../setup/shared/listItems'
import type { EditorPageMixin } from './useEditorPage'

/** Sends the whole record as "activeStates" once for each field that changes. */
export function useActiveStates<States extends object>(
  page: EditorPageMixin,
  initial: States,
  read: (editor: Editor) => States,
): void {
  const activeStates = { ...initial }
  watch(page.observe(read, initial), (current) => {
    for (const field in current) {
      if (JSON.stringify(current[field]) === JSON.stringify(activeStates[field])) continue
      activeStates[field] = current[field]
      page.commands.value?.sendActiveStates(activeStates)
    }
  })
}

/** Tells the host whether the list item at the caret can be outdented and indented. */
export function useLiftSink(page: EditorPageMixin): void {
  const canMove = (move: 'lift' | 'sink') =>
    page.observe(({ state }) => Boolean(movableItemType(state, move)), false)
  watch([canMove('lift'), canMove('sink')], ([canLift, canSink]) =>
    page.commands.value?.sendLiftSinkStates(canLift, canSink),
  )
}
