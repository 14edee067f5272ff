import type { Command, Editor } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'

/** The key code that on-screen keyboards report for every key. */
const INPUT_METHOD_KEY = 229
const SAME_PRESS_MS = 100

interface LineKeys {
  backspace: Command
  enter?: Command
}

/** Runs a line's Backspace and Enter commands when those keys arrive as input events. */
export function inputMethodKeys(editor: Editor, { backspace, enter }: LineKeys): Plugin {
  let pressedAt = -Infinity

  function commandFor({ inputType, isComposing, data }: InputEvent): Command | undefined {
    if (inputType === 'deleteContentBackward') return isComposing ? undefined : backspace
    return inputType === 'insertCompositionText' && data?.endsWith('\n') ? enter : undefined
  }

  return new Plugin({
    props: {
      handleDOMEvents: {
        keydown(_view, { keyCode, isComposing, timeStamp }) {
          // Enter comes at the end of a composition, so a line that takes it must listen inside.
          if (keyCode === INPUT_METHOD_KEY && (enter || !isComposing)) pressedAt = timeStamp
        },
        beforeinput(_view, event) {
          const command = event.timeStamp - pressedAt <= SAME_PRESS_MS && commandFor(event)
          if (!command || !editor.commands.command(command)) return false
          event.preventDefault()
          return true
        },
      },
    },
  })
}
