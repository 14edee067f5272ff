/*
 * Drives useWindowActions without a host: the spy on the bridge catches the handler it registers,
 * and pick calls that handler as the host would. What comes out is read as the names of bus
 * events.
 */
import { bus } from '@window/services/bus'
import { bridge } from '@window/services/host/bridge'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { useWindowActions } from './windowActions'

// Outside a component there is no router to inject. An empty object will do, as no test picks an
// action that navigates.
vi.mock('vue-router', () => ({ useRouter: () => ({}) }))

function setUp() {
  const state = reactive({ locked: false, editing: false })
  const events: string[] = []
  const on = vi.spyOn(bridge, 'on').mockReturnValue(() => {})
  const scope = effectScope()
  scope.run(() =>
    useWindowActions({ isBlocked: () => state.locked, isEditing: () => state.editing }),
  )
  bus.on('*', (event) => events.push(event))
  onTestFinished(() => scope.stop())

  // The watcher runs in Vue's queue, so its effect shows after the next tick.
  async function pick(action: string) {
    on.mock.lastCall?.[1](action)
    await nextTick()
  }
  return { state, events, pick }
}

// 'settings' overwrites 'newEntry' in the one pending slot, so unlocking emits SETTINGS alone.
test('of the actions picked while locked, the last runs once after unlocking', async () => {
  const { state, events, pick } = setUp()
  state.locked = true
  await pick('newEntry')
  await pick('settings')
  expect(events).toEqual([])
  state.locked = false
  await nextTick()
  expect(events).toEqual(['SETTINGS'])
})

// The first pick is used up without an event, so it does not run when editing ends. The second
// pick has the same value and is noticed just because the slot was emptied in between.
test('a new entry never replaces the one being written', async () => {
  const { state, events, pick } = setUp()
  state.editing = true
  await pick('new-entry')
  state.editing = false
  await nextTick()
  expect(events).toEqual([])
  await pick('new-entry')
  expect(events).toEqual(['OPEN_NEW_EDITOR'])
})
