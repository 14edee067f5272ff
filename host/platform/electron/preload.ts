// Electron runs this in the top frame only, isolated from the page's scripts.
import { contextBridge, ipcRenderer, webUtils } from 'electron'
import { IPC, type InvokeOutcome } from './ipc'

// Every listener of every host message shares one IPC channel.
ipcRenderer.setMaxListeners(0)

contextBridge.exposeInMainWorld('ridevaBridge', {
  async invoke(channel: string, argument: unknown) {
    const outcome: InvokeOutcome = await ipcRenderer.invoke(IPC.invoke, channel, argument)
    if ('error' in outcome) throw new Error(outcome.error)
    return outcome.result
  },
  on(channel: string, listener: (payload: unknown) => void) {
    const receive = (_event: unknown, name: string, payload: unknown) => {
      if (name === channel) listener(payload)
    }
    ipcRenderer.on(IPC.message, receive)
    return () => void ipcRenderer.off(IPC.message, receive)
  },
  send: (signal: string, payload: unknown) => ipcRenderer.send(IPC.send, signal, payload),
  openLinkInBrowser: (url: string) => ipcRenderer.send(IPC.openLink, url),
  pathForFile: async (file: File) => webUtils.getPathForFile(file),
})
