import type { z } from '@shared/zodWithoutEval'
import { HttpError } from '@window/services/remote/http'
import { shallowReactive } from 'vue'

const STORAGE_PREFIX = 'rideva_zuzo_unsent_'

interface Options<Change, Reply> {
  /** Names the copy in the window's storage. */
  key: 'room' | 'books'
  schema: z.ZodType<Change>
  /** Both as one change. */
  merge: (earlier: Change, later: Change) => Change
  send: (uid: string, change: Change) => Promise<Reply>
}

export const hasUnsentChanges = (uid: string) =>
  Object.keys(localStorage).some(
    (name) => name.startsWith(STORAGE_PREFIX) && name.endsWith(`:${uid}`),
  )

const isRefusal = (error: unknown) =>
  error instanceof HttpError && [400, 409, 413, 422].includes(error.status)

/**
 * What a user has changed and the service has yet to take. It outlasts the page and the window, and
 * one request at a time carries it, so that an earlier state never arrives after a later one.
 */
export function createUnsentChanges<Change, Reply>(options: Options<Change, Reply>) {
  const { key, schema, merge, send } = options
  const changes = new Map<string, Change | undefined>()
  const runs = shallowReactive(new Map<string, Promise<Reply | undefined>>())
  const refused = new Set<string>()

  const nameOf = (uid: string) => `${STORAGE_PREFIX}${key}:${uid}`

  function restore(uid: string): Change | undefined {
    try {
      return schema.safeParse(JSON.parse(localStorage.getItem(nameOf(uid)) ?? 'null')).data
    } catch {
      return undefined
    }
  }

  function of(uid: string): Change | undefined {
    if (!changes.has(uid)) changes.set(uid, restore(uid))
    return changes.get(uid)
  }

  function keep(uid: string, change?: Change) {
    changes.set(uid, change)
    try {
      if (change) localStorage.setItem(nameOf(uid), JSON.stringify(change))
      else localStorage.removeItem(nameOf(uid))
    } catch {
      // Without storage the change still outlasts the page.
    }
  }

  function noteFailure(uid: string, error: unknown) {
    if (!isRefusal(error)) return
    // What is refused time and again would keep every later change from being saved.
    if (refused.delete(uid)) keep(uid)
    else refused.add(uid)
  }

  async function sendAll(uid: string): Promise<Reply | undefined> {
    let reply: Reply | undefined
    try {
      for (let change = of(uid); change; change = of(uid)) {
        try {
          reply = await send(uid, change)
          refused.delete(uid)
          if (of(uid) === change) keep(uid)
        } catch (error) {
          // A later change is another attempt, which carries this one too.
          if (of(uid) !== change) continue
          noteFailure(uid, error)
          throw error
        }
      }
      return reply
    } finally {
      runs.delete(uid)
    }
  }

  /** Settles when nothing is left to send, and rejects when the service has not taken it. */
  function flush(uid: string): Promise<Reply | undefined> {
    const underWay = runs.get(uid)
    if (underWay ?? !of(uid)) return underWay ?? Promise.resolve(undefined)
    const run = sendAll(uid)
    runs.set(uid, run)
    return run
  }

  /** Another attempt without the page, which alone tells the user of what is refused for good. */
  async function retry(uid: string): Promise<void> {
    if (!refused.has(uid)) await flush(uid).catch(() => {})
  }

  function add(uid: string, change: Change) {
    const earlier = of(uid)
    keep(uid, earlier ? merge(earlier, change) : change)
  }

  return { of, add, flush, retry, isSending: (uid: string) => runs.has(uid) }
}

export type UnsentChanges<Change, Reply> = ReturnType<typeof createUnsentChanges<Change, Reply>>
