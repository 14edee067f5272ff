import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import type { Fields } from '../core/checks'
import { errorNotice } from '../core/notices'
import { createScope } from '../core/scope'
import { useWallet } from '../gems/useWallet'
import { useRoom } from '../room/useRoom'
import { sampleTotem } from '../testing/sampleTotem'
import { useTotems } from '../totems/useTotems'
import { writeOfflineRoom } from './offlineRoom'
import { buildZuzoPreference, type ZuzoPreference } from './preferenceCodec'
import { usePreferences } from './usePreferences'

const service = vi.hoisted(() => ({
  get: vi.fn<() => Promise<Fields>>(),
  update: vi.fn<(preference: ZuzoPreference) => Promise<Fields>>(),
}))

vi.mock('../core/locale', () => ({ companionLocale: () => 'en' }))
vi.mock('../core/notices', () => ({ errorNotice: vi.fn() }))
vi.mock('@window/services/i18n', () => ({ t: String }))
vi.mock('../core/functionsClient', () => ({
  postAsUser: service.get,
  preparePostAsUser: (_: string, body: { preference: ZuzoPreference }) => () =>
    service.update(body.preference),
  postCatalogue: async () => ({ totems: [sampleTotem()] }),
}))

const chairAt = (x: number) => ({
  instances: [{ id: 'a', totemId: 'chair' }],
  positions: { a: { x, y: 0 } },
})
const existing = (x: number) => ({
  exists: true,
  preference: buildZuzoPreference('owl', chairAt(x), 8),
})
const sent = () => service.update.mock.calls.map(([preference]) => preference)
const storage = new Map<string, string>()

async function loaded(knows = () => true) {
  const totems = useTotems()
  const room = useRoom(totems)
  const scope = createScope()
  const page = effectScope()
  onTestFinished(() => page.stop())
  const dependencies = {
    scope,
    drive: { uid: 'ada' },
    totems,
    room,
    wallet: useWallet(),
    books: { applySavedBooks: () => {} },
    mascots: {
      knows,
      fullListLoaded: false,
      activeId: () => 'owl',
      loadMascot: async () => {},
      activateMascot: () => {},
    },
  }
  const preferences = page.run(() => usePreferences(dependencies)) ?? expect.unreachable()
  await preferences.loadZuzoPreference()
  return { room, preferences, scope }
}

beforeEach(() => {
  storage.clear()
  vi.clearAllMocks()
  vi.stubGlobal('window', globalThis)
  service.update.mockReset().mockResolvedValue({})
  vi.stubGlobal('location', { hostname: 'frontend' })
  vi.stubGlobal('localStorage', {
    getItem: storage.get.bind(storage),
    setItem: storage.set.bind(storage),
  })
})

test('after a failed read the offline copy is shown, and nothing is saved anywhere', async () => {
  writeOfflineRoom('ada', chairAt(1), 5)
  const copy = new Map(storage)
  service.get.mockRejectedValue(new Error('offline'))
  const { room, preferences } = await loaded()
  expect(room.furnishing).toEqual(chairAt(1))
  room.instances = []
  await preferences.saveZuzoPreference()
  expect(sent()).toEqual([])
  expect(storage).toEqual(copy)
})

test('a room that waits for its mascot is not saved over, and keeps its section count', async () => {
  let settled = false
  service.get.mockResolvedValue(existing(3.5))
  const { preferences } = await loaded(() => settled)
  await preferences.saveZuzoPreference()
  settled = true
  await preferences.applyPendingPreference()
  await preferences.saveZuzoPreference()
  expect(sent()).toEqual([existing(3.5).preference])
})

test('the offline copy becomes the first preference', async () => {
  writeOfflineRoom('ada', chairAt(1), 8)
  service.get.mockResolvedValue({ exists: false })
  await loaded()
  await expect.poll(sent).toEqual([existing(1).preference])
})

test('saves go one after another, each as it was, past one that fails', async () => {
  service.get.mockResolvedValue(existing(0))
  const { room, preferences } = await loaded()
  let fail = () => {}
  service.update.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  const saves = [1, 2, 3].map((x) => {
    room.move('a', { x, y: 0 })
    return preferences.saveZuzoPreference()
  })
  await expect.poll(sent).toHaveLength(1)
  fail()
  await Promise.all(saves)
  expect(sent().map(({ totems }) => totems.instancePositions.a?.x)).toEqual([1, 2, 3])
  expect(preferences.saving).toBe(false)
})

test('a reload reads the room only after the saves before it, and tells of one that failed', async () => {
  service.get.mockResolvedValue(existing(0))
  const { preferences, scope } = await loaded()
  let fail = () => {}
  service.update.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  void preferences.saveZuzoPreference()
  scope.drive.next()
  preferences.resetRoomState()
  const reload = preferences.loadZuzoPreference()
  await expect.poll(sent).toHaveLength(1)
  expect(service.get).toHaveBeenCalledTimes(1)
  fail()
  await reload
  expect(preferences.resolved).toBe(true)
  expect(errorNotice).toHaveBeenCalledExactlyOnceWith('zuzo.errors.preferencesSaveFailed')
})
