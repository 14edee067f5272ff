import type { Messages, MessageChannel, RidevaBridge } from '@shared/channels/table'
import { onScopeDispose } from 'vue'

declare global {
  interface Window {
    ridevaBridge: RidevaBridge
  }
}

/** The host's bridge, looked up at each call so that a test can put its own in place. */
export const bridge: RidevaBridge = {
  invoke: (channel, argument) => globalThis.window.ridevaBridge.invoke(channel, argument),
  on: (channel, listener) => globalThis.window.ridevaBridge.on(channel, listener),
  send: (signal, payload) => globalThis.window.ridevaBridge.send(signal, payload),
  openLinkInBrowser: (url) => globalThis.window.ridevaBridge.openLinkInBrowser(url),
  pathForFile: (file) => globalThis.window.ridevaBridge.pathForFile(file),
}

/** Listens to a host message for as long as the calling component lives. */
export function useHostMessage<C extends MessageChannel>(
  channel: C,
  listener: (payload: Messages[C]) => void,
): void {
  onScopeDispose(bridge.on(channel, listener))
}
