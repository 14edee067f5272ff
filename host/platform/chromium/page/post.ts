import { createCodec } from '@shared/structuredText'
import { BINDING, PART, type PageMessage } from '../protocol'

/** Longer ones would each hold up someone who types. */
const PART_LENGTH = 256 * 1024

export const codec = createCodec()

let longMessages = Promise.resolve()

/** Sends the next part of a long message. Called with each key, since the browser puts keys before tasks. */
export let postNextPart: () => void = () => {}

const send = (text: string) => Reflect.get(window, BINDING)(text)

/** Not a timer: the browser slows those of a window that is out of sight. */
function nextTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel()
  port2.postMessage(null)
  return new Promise((resolve) => (port1.onmessage = postNextPart = () => resolve()))
}

async function sendInParts(text: string): Promise<void> {
  for (let start = 0; start < text.length; start += PART_LENGTH) {
    const end = start + PART_LENGTH
    const mark = start === 0 ? PART.first : end < text.length ? PART.more : PART.last
    send(mark + text.slice(start, end))
    await nextTask()
  }
}

/**
 * Rejects when the message did not leave the page. A long one is sent in parts: the binding takes
 * tens of seconds for a file of some hundred megabytes, and the page waits.
 */
export async function post(message: PageMessage): Promise<void> {
  const text = codec.encode(message)
  if (text.length <= PART_LENGTH) return send(text)
  const sent = longMessages.then(() => sendInParts(text))
  longMessages = sent.catch(() => {})
  return sent
}
