import { isMessageKey, t } from '@window/services/i18n'
import type { ToastMessage } from '@window/services/bus'
import { computed, ref, shallowRef } from 'vue'

const TOAST_MS = 3000
/** A long message stays until it can be read. */
const MS_PER_LETTER = 50

/** Shows messages one after another. The last one stays current, so that it can fade out. */
export function useToastQueue() {
  const waiting: ToastMessage[] = []
  const current = shallowRef<ToastMessage>()
  const visible = ref(false)

  const text = computed(() => {
    const { messageKey, message } = current.value ?? {}
    if (!messageKey) return message ?? ''
    return isMessageKey(messageKey) ? t(messageKey) : messageKey
  })

  function showNext(): void {
    const next = waiting.shift()
    visible.value = next !== undefined
    if (!next) return
    current.value = next
    setTimeout(showNext, Math.max(TOAST_MS, text.value.length * MS_PER_LETTER))
  }

  function open(message: ToastMessage): void {
    // What goes on failing would otherwise be told long after it has ended.
    const last = visible.value ? (waiting.at(-1) ?? current.value) : undefined
    if (last?.messageKey === message.messageKey && last?.message === message.message) return
    waiting.push(message)
    if (!visible.value) showNext()
  }

  return { current, visible, text, open }
}
