/*
 * Carries the page's calls to the host and leads the answers back. A request waits under its
 * number until the host settles it or posting it fails. What the host delivers unasked goes by
 * channel to the listeners instead.
 */
import type { Point } from '../../window'
import type { PageAgent, PageMessage } from '../protocol'
import { post } from './post'

interface PendingRequest {
  resolve(result: unknown): void
  reject(error: Error): void
  /**
   * Stays in the page: the message carries the number alone, by which `fileOf` finds the object.
   */
  file?: object
}

type Listener = (payload: unknown) => void

/** The window asks this many times a second, and the host would only ask the page in turn. */
const CURSOR_CHANNEL = 'renderer->main:getCursorContentPoint'

/** `window.ridevaBridge`, and the calls by which the host answers it. */
export function createBridge(pointer: () => Point | null) {
  const pending = new Map<number, PendingRequest>()
  const listeners = new Set<{ channel: string; listener: Listener }>()
  let lastId = 0

  function request(message: (id: number) => PageMessage, file?: object): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = ++lastId
      // Entered before posting, so that even the quickest answer finds it.
      pending.set(id, { resolve, reject, file })
      post(message(id)).catch((error) => {
        pending.delete(id)
        reject(error)
      })
    })
  }

  const bridge = {
    invoke: async (channel: string, argument: unknown) =>
      channel === CURSOR_CHANNEL
        ? pointer()
        : request((id) => ({ type: 'invoke', id, channel, argument })),
    on(channel: string, listener: Listener) {
      // A new object for each call, so a listener registered twice is called twice, and each
      // returned function removes just its own registration.
      const entry = { channel, listener }
      listeners.add(entry)
      return () => void listeners.delete(entry)
    },
    send: (signal: string, payload: unknown) => void post({ type: 'send', signal, payload }),
    openLinkInBrowser: (url: string) => void post({ type: 'openLink', url }),
    pathForFile: (file: object) =>
      request((id) => ({ type: 'pathForFile', id }), file).then(String),
  }

  const answers: Pick<PageAgent, 'settle' | 'deliver' | 'fileOf'> = {
    settle(id, outcome) {
      // A number that is unknown or already settled is passed over silently.
      const request = pending.get(id)
      pending.delete(id)
      if ('error' in outcome) request?.reject(new Error(outcome.error))
      else request?.resolve(outcome.result)
    },
    deliver(channel, payload) {
      for (const entry of listeners) {
        // One listener's exception must not keep the message from the others.
        if (entry.channel === channel) queueMicrotask(() => entry.listener(payload))
      }
    },
    // Has an answer only until the request is settled, which drops the entry.
    fileOf: (id) => pending.get(id)?.file,
  }

  return { bridge, ...answers }
}
