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

const SLICES_PER_PART = 4

/** Settles when the host has dealt with all parts so far. */
let sent: Promise<unknown> = Promise.resolve()

function inTurn(send: () => Promise<void>): Promise<void> {
  const result = sent.then(send)
  sent = result.catch(console.error)
  return result
}

/** Gives the function that hands a take to the host while it is made, so that it outlasts the window. */
export function keepWhileRecorded(kind: 'audio' | 'video'): (slice: Blob) => void {
  let slices: Blob[] = []
  let position = 0
  return (slice) => {
    slices.push(slice)
    if (slices.length < SLICES_PER_PART) return
    const part = { kind, position: position++ }
    const content = new Blob(slices).arrayBuffer()
    slices = []
    void inTurn(async () =>
      bridge.invoke('renderer->main:keepRecordedPart', { ...part, arrayBuffer: await content }),
    )
  }
}

export const dropRecordedParts = () =>
  inTurn(() => bridge.invoke('renderer->main:dropRecordedParts', undefined))
