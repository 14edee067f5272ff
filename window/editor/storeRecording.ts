import { bridge } from '@window/services/host/bridge'

/** Gives the address of the working copy. Rejects when the host could not convert or write it. */
export async function storeRecording(recording: Blob, name?: string): Promise<string> {
  const address = await bridge.invoke('renderer->main:saveRecordedFile', {
    arrayBuffer: await recording.arrayBuffer(),
    type: recording.type,
    name,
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

/** Settles when a take has ended whose editor the lock has taken away. */
let cutOff: Promise<unknown> = Promise.resolve()

/** The host has all of the take once this settles. The editor stores it when it opens again. */
export function leaveToNextEditor(ended: Promise<unknown>): Promise<unknown> {
  cutOff = ended
  return ended.then(() => sent)
}

/** `attach` is given what was cut off, if anything was, and tells whether the draft has it now. */
export async function storeCutOff(attach: (address: string) => Promise<boolean>): Promise<void> {
  await cutOff
  // The parts of the next take wait meanwhile.
  await inTurn(async () => {
    const address = await bridge.invoke('renderer->main:saveRecordedParts', undefined)
    if (!address || !(await attach(address))) return
    // Otherwise it would be there twice.
    await bridge.invoke('renderer->main:dropRecordedParts', undefined)
  })
}
