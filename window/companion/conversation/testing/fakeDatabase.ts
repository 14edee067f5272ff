/*
 * Lets a test play the live database. `openFakeSession` opens a real `useLiveSession` on a fake
 * listener, keeps that listener's callbacks by path, and hands out `write` and `refuse` to call
 * them. What the session emits and the snackbars it asks for are gathered for the test to read.
 */
import { AppEvent, bus, type ToastMessage } from '@window/services/bus'
import mitt from 'mitt'
import { onTestFinished } from 'vitest'
import { effectScope } from 'vue'
import type { CompanionEvents } from '../../core/events'
import type { ListenToValue } from '../liveDatabase'
import { useLiveSession } from '../useLiveSession'

type Child = 'messages' | 'reactions' | 'metadata'

/** Runs a composable as a page would, until the test ends. */
export function inPage<T>(create: () => T): T {
  // The composable needs a scope to hang its cleanup on; stopping it at the end keeps one test's
  // effects out of the next.
  const page = effectScope()
  onTestFinished(() => page.stop())
  return page.run(create) as T
}

/** An open live session whose snapshots the test writes, with all that it emits and shows. */
export function openFakeSession(renewConnection = () => {}) {
  const events: CompanionEvents = mitt()
  const listeners = new Map<string, { take: (value: unknown) => void; refuse: () => void }>()
  const listen: ListenToValue = (path, take, refuse) => {
    // A path holds one listener, so opening the session again replaces the earlier callbacks.
    listeners.set(path, { take, refuse })
    return () => listeners.delete(path)
  }
  const live = inPage(() => useLiveSession(events, listen, renewConnection))
  live.openLiveSession('chat')

  const emitted: [string, unknown][] = []
  // Recording starts after the opening, so the lists hold what the test's own steps caused.
  events.on('*', (type, payload) => emitted.push([type, payload]))
  const notices: string[] = []
  const note = ({ message = '' }: ToastMessage) => void notices.push(message)
  bus.on(AppEvent.SHOW_APP_SNACKBAR, note)
  onTestFinished(() => bus.off(AppEvent.SHOW_APP_SNACKBAR, note))

  return {
    live,
    events,
    notices,
    // A write to a path that nobody listens to does nothing.
    write: (child: Child, value: unknown) => listeners.get(`chat/${child}`)?.take(value),
    refuse: (child: Child) => listeners.get(`chat/${child}`)?.refuse(),
    payloadsOf: (wanted: string) => emitted.filter(([type]) => type === wanted).map(([, it]) => it),
  }
}
