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

/** Hands a take to the host, so that it outlasts the window. */
function keepPart(kind: 'image' | 'audio' | 'video', position: number, part: Blob): void {
  const content = part.arrayBuffer()
  void inTurn(async () =>
    bridge.invoke('renderer->main:keepRecordedPart', {
      kind,
      position,
      arrayBuffer: await content,
    }),
  )
}

export const keepPhoto = (photo: Blob) => keepPart('image', 0, photo)

/** Gives the function that keeps a take while it is made. */
export function keepWhileRecorded(kind: 'audio' | 'video') {
  let slices: Blob[] = []
  let position = 0
  return (slice: Blob, isLast: boolean): void => {
    slices.push(slice)
    if (slices.length < SLICES_PER_PART && !isLast) return
    keepPart(kind, position++, new Blob(slices))
    slices = []
  }
}

export const dropRecordedParts = () =>
  inTurn(() => bridge.invoke('renderer->main:dropRecordedParts', undefined))
