import type { HostCommand } from '@shared/channels/app'
import { until } from '@vueuse/core'
import { ref } from 'vue'
import { bridge } from './host/bridge'
import { hasUnfinishedWork } from './lock'

/** In milliseconds. What ends sooner, such as the save of a star, is not worth a question. */
const SHORT_WORK = 500

/** Whether an entry is open that was changed. Its editor asks about it. */
export const entryUnsaved = ref(false)

/** Whether the user is asked about unfinished work, which closing the window would cut off. */
export const closingAsked = ref(false)

export function tellHost(command: HostCommand): void {
  bridge.invoke('renderer->main:handle', command).catch(console.error)
}

export const closeWindow = () => tellHost({ key: 'safeToClose' })

/** For whoever wants to close the window, once no entry is unsaved. */
export async function requestClose(): Promise<void> {
  await until(hasUnfinishedWork).toBe(false, { timeout: SHORT_WORK })
  if (hasUnfinishedWork()) closingAsked.value = true
  else closeWindow()
}
