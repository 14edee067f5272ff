import { closingAsked, entryUnsaved, requestClose, tellHost } from '@window/services/closing'
import { useHostMessage } from '@window/services/host/bridge'
import { hasUnfinishedWork } from '@window/services/lock'
import { watch } from 'vue'

/** Keeps the window from closing while that would lose an entry's changes or cut off work. */
export function useCloseGuard(): void {
  watch(
    () => !entryUnsaved.value && !hasUnfinishedWork(),
    (closable) => tellHost({ key: 'setClosable', closable }),
    { flush: 'sync' },
  )
  watch(entryUnsaved, (edited) => tellHost({ key: 'setDocumentEdited', edited }), { flush: 'sync' })
  useHostMessage('main->renderer:closeRefused', () => {
    if (!entryUnsaved.value && !closingAsked.value) void requestClose()
  })
}
