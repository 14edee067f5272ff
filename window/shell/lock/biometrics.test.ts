/*
 * Runs verifyByBiometric against a mocked bridge and a fresh store. Each row switches on some
 * settings and names the host's answers that differ from a yes to everything.
 */
import { useMainStore } from '@window/services/mainStore'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { verifyByBiometric } from './biometrics'

/**
 * The mock factory is moved above the imports, so the function it uses has to be hoisted along
 * with it.
 */
const invoke = vi.hoisted(() => vi.fn())
vi.mock('@window/services/host/bridge', () => ({ bridge: { invoke } }))

const both = { isTouchIdEnabled: true, isPassportEnabled: true }
const hello = { isPassportEnabled: true }
const allYes = { hasTouchId: true, promptTouchId: true, hasPassport: true, verify: true }

test.each([
  ['nothing is switched on', {}, {}, false],
  ['Touch ID agrees', both, { verify: false }, true],
  ['Touch ID is refused', both, { promptTouchId: null }, false],
  ['Touch ID is gone, though Windows Hello would agree', both, { hasTouchId: false }, false],
  ['Windows Hello agrees', hello, { promptTouchId: false }, true],
  ['Windows Hello answers with a text', hello, { verify: 'Canceled' }, false],
])('unlocking when %s', async (_, settings, answers, unlocks) => {
  setActivePinia(createPinia())
  useMainStore().$patch(settings)
  const host: Record<string, unknown> = { ...allYes, ...answers }
  // A request may be an object with a key or the bare key, and either one finds its answer by
  // name.
  invoke.mockImplementation(async (_channel, request) => host[request.key ?? request])

  expect(await verifyByBiometric()).toBe(unlocks)
})
