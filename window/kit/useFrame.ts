import type { BridgeMessage } from '@shared/frames/bridge'
import { useEventListener } from '@vueuse/core'
import { shallowRef, watch, type Ref } from 'vue'
import { useSecondClick } from './secondClick'

type FrameHandlers<Commands, Message extends BridgeMessage> = {
  [M in Message as M['name']]?: (data: M['data'], commands: Commands) => unknown
}

function isBridgeMessage(value: unknown): value is BridgeMessage {
  return (
    typeof value === 'object' && value !== null && 'name' in value && typeof value.name === 'string'
  )
}

/**
 * Connects to the ZidurUve page in a frame. Only messages from that very frame, while it shows a
 * page of our own origin, are heard. `commands` is set once the page has said "ready".
 */
export function useFrame<Commands, Message extends BridgeMessage>(
  frame: Readonly<Ref<HTMLIFrameElement | null>>,
  handlers: FrameHandlers<Commands, Message>,
) {
  const commands = shallowRef<Commands>()

  useEventListener(
    window,
    'message',
    ({ origin, source, data: message }: MessageEvent<unknown>) => {
      const page = frame.value?.contentWindow
      if (!page || source !== page || origin !== window.location.origin) return
      if (!isBridgeMessage(message)) return

      const pageCommands = (page as Window & { commands: Commands }).commands
      if (message.name === 'ready') commands.value = pageCommands
      if (!Object.hasOwn(handlers, message.name)) return
      const byName = handlers as FrameHandlers<Commands, BridgeMessage>
      byName[message.name]?.(message.data, pageCommands)
    },
  )

  watch(frame, () => (commands.value = undefined), { flush: 'sync' })
  useSecondClick(() => commands.value && frame.value?.contentDocument)

  return { commands }
}
