import { bridge } from '@window/services/host/bridge'

/** Gives the address of the working copy. Rejects when the host could not convert or write it. */
export async function storeRecording(recording: Blob): Promise<string> {
  const address = await bridge.invoke('renderer->main:saveRecordedFile', {
    arrayBuffer: await recording.arrayBuffer(),
    type: recording.type,
  })
  if (!address) throw new Error('The recording was not stored')
  return address
}
