import type { z } from '@shared/zodWithoutEval'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { errorNotice } from '../core/notices'
import { createScope } from '../core/scope'
import { useWallet } from '../gems/useWallet'
import { useRoom } from '../room/useRoom'
import { sampleTotem } from '../totems/testing/sampleTotem'
import { DEFAULT_STAGE } from '../totems/totem'
import { useTotems } from '../totems/useTotems'
import { writeOfflineRoom } from './offlineRoom'
import { buildZuzoPreference, type ZuzoPreference } from './preferenceCodec'
import { usePreferences } from './usePreferences'

const service = vi.hoisted(() => ({
  get: vi.fn<() => Promise<unknown>>(),
  update: vi.fn<(preference: ZuzoPreference) => Promise<unknown>>(),
  findTotems: vi.fn<() => Promise<unknown>>(),
}))

vi.mock('../core/locale', () => ({ companionLocale: () => 'en' }))
vi.mock('../core/notices', () => ({ errorNotice: vi.fn() }))
vi.mock('@window/services/i18n', () => ({ t: String }))
vi.mock('../core/functionsClient', () => ({
  callAsUser: async (_: string, schema: z.ZodType) => schema.parse(await service.get()),
  prepareCallAsUser:
    (_: string, schema: z.ZodType, body: { preference: ZuzoPreference }) => async () =>
      schema.parse(await service.update(body.preference)),
  callCatalogue: service.findTotems,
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
  return { room, preferences, scope, totems }
}

beforeEach(() => {
  storage.clear()
  vi.clearAllMocks()
  vi.stubGlobal('window', globalThis)
  service.update.mockReset().mockResolvedValue({ tokenBalance: 1 })
  service.findTotems.mockResolvedValue({ totems: [sampleTotem()] })
  vi.stubGlobal('location', { hostname: 'frontend' })
  vi.stubGlobal('localStorage', {
    getItem: storage.get.bind(storage),
    setItem: storage.set.bind(storage),
  })
})

test.each([
  [{ status: 'error' }],
  ['<html>Sign in to this network</html>'],
  [{}],
  [null],
  [{ exists: true }],
  [{ exists: true, preference: { mascotId: 'owl', totems: 'busy' } }],
  [{ exists: 'no' }],
])('after the reply %j the offline copy is shown, and nothing is saved anywhere', async (reply) => {
  writeOfflineRoom('ada', chairAt(1), 5)
  const copy = new Map(storage)
  service.get.mockResolvedValue(reply)
  const { room, preferences } = await loaded()
  expect(errorNotice).toHaveBeenCalledWith('zuzo.errors.preferencesLoadFailed')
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

test('a room is kept when the catalogue knows none of its totems, but not held up by one', async () => {
  const instances = ['lamp', 'shelf'].map((totemId) => ({ id: totemId, totemId }))
  const preference = buildZuzoPreference('owl', { instances, positions: {} }, 5)
  writeOfflineRoom('ada', { instances, positions: {} }, 5)
  const copy = new Map(storage)
  service.get.mockResolvedValue({ exists: true, preference })
  service.findTotems.mockResolvedValueOnce({ totems: [] })
  const { room, preferences, totems } = await loaded()
  totems.head = { stage: DEFAULT_STAGE, categoryNames: new Map(), noWallpaperName: '' }
  service.findTotems.mockResolvedValueOnce({ totems: [] })
  await preferences.resolveRoom()
  await preferences.saveZuzoPreference()
  expect(sent()).toEqual([])
  expect(storage).toEqual(copy)

  service.findTotems.mockResolvedValueOnce({ totems: [sampleTotem({ id: 'lamp' })] })
  await preferences.resolveRoom()
  expect(preferences.resolved).toBe(true)
  expect(room.instances).toMatchObject([{ totemId: 'lamp' }])
})

test('an empty answer retires no totem, though the others are known', async () => {
  service.get.mockResolvedValue(existing(0))
  await loaded()
  const instances = ['chair', 'gone'].map((totemId) => ({ id: totemId, totemId }))
  const preference = buildZuzoPreference('owl', { instances, positions: {} }, 5)
  service.get.mockResolvedValue({ exists: true, preference })
  service.findTotems.mockResolvedValueOnce({ totems: [] })
  const { preferences } = await loaded()
  expect(preferences.resolved).toBe(false)
})

test('a room whose totems were all retired stays saved until it is furnished anew', async () => {
  const retired = { instances: [{ id: 'a', totemId: 'gone' }], positions: {} }
  writeOfflineRoom('ada', retired, 5)
  const copy = new Map(storage)
  const preference = buildZuzoPreference('owl', retired, 5)
  service.get.mockResolvedValue({ exists: true, preference })
  const { room, preferences } = await loaded()
  expect(errorNotice).toHaveBeenCalledExactlyOnceWith('zuzo.errors.preferencesLoadFailed')
  expect(storage).toEqual(copy)

  room.instances = chairAt(0).instances
  await preferences.saveZuzoPreference()
  expect(sent()).toMatchObject([{ totems: { activeIds: ['chair'] } }])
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

test.each([{ status: 'error' }, 'Sign in', null])(
  'a save answered %j has failed',
  async (reply) => {
    service.get.mockResolvedValue(existing(0))
    const { preferences } = await loaded()
    service.update.mockResolvedValueOnce(reply)
    await preferences.saveZuzoPreference()
    expect(errorNotice).toHaveBeenCalledExactlyOnceWith('zuzo.errors.preferencesSaveFailed')
  },
)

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
