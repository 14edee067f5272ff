import { whenever } from '@vueuse/core'
import { onMounted } from 'vue'

/** Acts at mount, or as soon after it as the condition holds; never twice. */
export function onceTrue(condition: () => boolean, action: () => void): void {
  onMounted(() => (condition() ? action() : whenever(condition, action, { once: true })))
}
