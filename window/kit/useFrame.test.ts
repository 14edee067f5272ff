/*
 * Posts hand-made message events to a stubbed window and checks which ones reach the handler. Each
 * rejected case spoils one field of an otherwise valid message, so only that field can be the
 * reason.
 */
import type { BridgeMessage } from '@shared/frames/bridge'
import { afterEach, expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import { useFrame } from './useFrame'

const ORIGIN = 'http://rideva-assets.localhost'

afterEach(() => void vi.unstubAllGlobals())

test('only its own frame, on our own origin, is heard', () => {
  const top = Object.assign(new EventTarget(), { location: { origin: ORIGIN } })
  // Must come before useFrame, which attaches its listener to whatever window is at that moment.
  vi.stubGlobal('window', top)
  const page = { commands: 'the commands' }
  const frame = shallowRef({ contentWindow: page } as unknown as HTMLIFrameElement | null)
  const ready = vi.fn()
  const { commands } = useFrame<string, BridgeMessage<'ready'>>(frame, { ready })
  const post = (fields: object) => {
    const message = { origin: ORIGIN, source: page, data: { name: 'ready', data: 1 }, ...fields }
    top.dispatchEvent(Object.assign(new Event('message'), message))
  }

  post({ origin: 'http://elsewhere.test' })
  post({ origin: 'null' })
  post({ source: {} })
  post({ data: null })
  expect(ready).not.toHaveBeenCalled()
  expect(commands.value).toBeUndefined()

  post({})
  expect(ready.mock.calls).toEqual([[1, 'the commands']])
  expect(commands.value).toBe('the commands')

  // No tick is awaited: the watcher flushes synchronously, so the commands are gone at once.
  frame.value = null
  expect(commands.value).toBeUndefined()
})
