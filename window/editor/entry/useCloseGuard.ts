import type { HostCommand } from '@shared/channels/app'
import { bridge } from '@window/services/host/bridge'
import { onScopeDispose, watch, type Ref } from 'vue'

function tellHost(command: HostCommand): void {
  bridge.invoke('renderer->main:handle', command).catch(console.error)
}

function guardWindow(unsaved: boolean): void {
  tellHost({ key: 'setClosable', closable: !unsaved })
  tellHost({ key: 'setDocumentEdited', edited: unsaved })
}

/** Keeps the window from closing while `unsaved` holds. */
export function useCloseGuard(unsaved: Readonly<Ref<boolean>>) {
  // An entry that opens from its draft is unsaved from the start.
  watch(unsaved, guardWindow, { flush: 'sync', immediate: true })
  onScopeDispose(() => guardWindow(false))

  return { closeWindow: () => tellHost({ key: 'safeToClose' }) }
}
