/*
 * Runs `usePreferences` with the real room, totems, wallet and offline storage code against a
 * service of three mocked functions. `loaded` plays one visit: it builds the dependencies, starts
 * the preferences in an effect scope and loads the room, and `leave` ends the visit. Several
 * visits in one test share the stubbed localStorage and the state of the modules, until `restart`
 * replaces the modules. Tests judge by what was sent to the service, what the storage holds and
 * what the room shows.
 */
import type { z } from '@shared/zodWithoutEval'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { HttpError } from '@window/services/remote/http'
import { errorNotice } from '../core/notices'
import { createScope } from '../core/scope'
import { useWallet } from '../gems/useWallet'
import { useRoom } from '../room/useRoom'
import { sampleTotem } from '../totems/testing/sampleTotem'
import { DEFAULT_STAGE } from '../totems/totem'
import { useTotems } from '../totems/useTotems'
import { noteGrowth } from './lateUpdates'
import { writeOfflineRoom } from './offlineRoom'
import { buildZuzoPreference, type ZuzoPreference } from './preferenceCodec'
import { usePreferences } from './usePreferences'

/**
 * Vitest moves `vi.mock` calls above the imports, so the mocks that their factories use must be
 * hoisted as well.
 */
const service = vi.hoisted(() => ({
  get: vi.fn<() => Promise<unknown>>(),
  update: vi.fn<(preference: ZuzoPreference) => Promise<unknown>>(),
  findTotems: vi.fn<() => Promise<unknown>>(),
}))

vi.mock('../core/locale', () => ({ companionLocale: () => 'en' }))
vi.mock('../core/notices', () => ({ errorNotice: vi.fn() }))
vi.mock('@window/services/i18n', () => ({ t: String }))
// Answers still pass through the schema that the caller gives, so a malformed one fails here as a
// real one would. The end of the path tells reading from updating.
vi.mock('../core/functionsClient', () => ({
  callAsUser: async (_: string, schema: z.ZodType) => schema.parse(await service.get()),
  callerFor: async () => async (path: string, schema: z.ZodType, body: Sent) =>
    schema.parse(await (path.endsWith('/get') ? service.get() : service.update(body.preference))),
  callCatalogue: service.findTotems,
}))

type Sent = { preference: ZuzoPreference }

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
let uid = ''
/**
 * `loaded` starts the preferences through this variable, so that `restart` can put a freshly
 * imported module in its place.
 */
let startPreferences = usePreferences

/**
 * `knows` stands for the mascot list: while it returns false, the saved mascot is unknown. The
 * effect scope takes the place of a mounted component and is stopped at the end of the test, if
 * `leave` has not done so before.
 */
async function loaded(knows = () => true) {
  const totems = useTotems()
  const room = useRoom(totems)
  const scope = createScope()
  const page = effectScope()
  onTestFinished(() => page.stop())
  const dependencies = {
    scope,
    drive: { uid },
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
  const preferences = page.run(() => startPreferences(dependencies)) ?? expect.unreachable()
  await preferences.loadZuzoPreference()
  return { room, preferences, totems, leave: () => page.stop() }
}

beforeEach(() => {
  storage.clear()
  // Modules outlive a test, and so may what they remember of a user. A new id for each test keeps
  // one test's unsent changes out of the next.
  uid = crypto.randomUUID()
  vi.clearAllMocks()
  vi.stubGlobal('window', globalThis)
  // By default the service takes what it is sent and returns it at the next read. The reset first
  // drops answers that an earlier test has set.
  service.update.mockReset().mockImplementation(async (preference) => {
    service.get.mockResolvedValue({ exists: true, preference })
    return { tokenBalance: 1 }
  })
  service.findTotems.mockResolvedValue({ totems: [sampleTotem()] })
  // This is no development host, so an offline copy without the origin mark would lose its
  // positions.
  vi.stubGlobal('location', { hostname: 'frontend' })
  vi.stubGlobal('localStorage', {
    getItem: storage.get.bind(storage),
    setItem: storage.set.bind(storage),
    removeItem: storage.delete.bind(storage),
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
  writeOfflineRoom(uid, chairAt(1), 5)
  const copy = new Map(storage)
  service.get.mockResolvedValue(reply)
  const { room, preferences } = await loaded()
  expect(errorNotice).toHaveBeenCalledWith('zuzo.errors.preferencesLoadFailed')
  expect(room.furnishing).toEqual(chairAt(1))
  // The emptied room must not reach the service or replace the copy, since the load never told
  // what the service really has.
  room.instances = []
  await preferences.saveZuzoPreference()
  expect(sent()).toEqual([])
  expect(storage).toEqual(copy)
})

test('a room that waits for its mascot is not saved over, and keeps its section count', async () => {
  let settled = false
  // An x of 3.5 fits into 8 sections, which reach 4 to either side, but not into 5, which reach
  // 2.5. A lost section count would thus show in the position too.
  service.get.mockResolvedValue(existing(3.5))
  // The first save comes while the mascot is unknown and must send nothing. Only the one after
  // `applyPendingPreference` may appear among the updates.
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
  writeOfflineRoom(uid, { instances, positions: {} }, 5)
  const copy = new Map(storage)
  service.get.mockResolvedValue({ exists: true, preference })
  // An empty catalogue answer is no proof that the totems are gone. Neither the service's room nor
  // the copy may be touched because of it.
  service.findTotems.mockResolvedValueOnce({ totems: [] })
  const { room, preferences, totems } = await loaded()
  totems.head = { stage: DEFAULT_STAGE, categoryNames: new Map(), noWallpaperName: '' }
  service.findTotems.mockResolvedValueOnce({ totems: [] })
  await preferences.resolveRoom()
  await preferences.saveZuzoPreference()
  expect(sent()).toEqual([])
  expect(storage).toEqual(copy)

  // The lamp is now known and the shelf is not. The room is resolved with the lamp alone instead
  // of waiting for both.
  service.findTotems.mockResolvedValueOnce({ totems: [sampleTotem({ id: 'lamp' })] })
  await preferences.resolveRoom()
  expect(preferences.resolved).toBe(true)
  expect(room.instances).toMatchObject([{ totemId: 'lamp' }])
})

test('an empty answer retires no totem, though the others are known', async () => {
  service.get.mockResolvedValue(existing(0))
  // This visit gets the chair from the catalogue. The next one asks with an empty answer, which
  // must not settle that `gone` has been retired.
  await loaded()
  const instances = ['chair', 'gone'].map((totemId) => ({ id: totemId, totemId }))
  const preference = buildZuzoPreference('owl', { instances, positions: {} }, 5)
  service.get.mockResolvedValue({ exists: true, preference })
  service.findTotems.mockResolvedValueOnce({ totems: [] })
  const { preferences } = await loaded()
  expect(preferences.resolved).toBe(false)
})

test('retired totems stay saved, in case they return', async () => {
  const retired = { instances: [{ id: 'a', totemId: 'gone' }], positions: {} }
  writeOfflineRoom(uid, retired, 5)
  const copy = new Map(storage)
  const preference = buildZuzoPreference('owl', retired, 5)
  service.get.mockResolvedValue({ exists: true, preference })
  // The catalogue answers with the chair, so the answer is not empty and `gone` counts as retired.
  // The user is told once, and the copy stays.
  const { room, preferences } = await loaded()
  expect(errorNotice).toHaveBeenCalledExactlyOnceWith('zuzo.errors.preferencesLoadFailed')
  expect(storage).toEqual(copy)

  room.instances = [{ id: 'b', totemId: 'chair' }]
  await preferences.saveZuzoPreference()
  // The retired totem comes last, because `applyChange` sorts ids that the change's order does not
  // name behind the others.
  expect(sent()).toMatchObject([{ totems: { activeIds: ['chair', 'gone'] } }])
})

test('the offline copy becomes the first preference', async () => {
  writeOfflineRoom(uid, chairAt(1), 8)
  service.get.mockResolvedValue({ exists: false })
  // No save is called here: loading alone has to send the copy. It happens after the load has
  // returned, hence the polling.
  await loaded()
  await expect.poll(sent).toEqual([existing(1).preference])
})

test('saves go one after another, and one that fails is made good by the next', async () => {
  service.get.mockResolvedValue(existing(0))
  const { room, preferences } = await loaded()
  let fail = () => {}
  // The first update hangs until `fail` is called, which leaves time for the other two saves to
  // queue up behind it.
  service.update.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  const saves = [1, 2, 3].map((x) => {
    room.move('a', { x, y: 0 })
    return preferences.saveZuzoPreference()
  })
  await expect.poll(sent).toHaveLength(1)
  expect(preferences.saving).toBe(true)
  fail()
  await Promise.all(saves)
  // The second and third move are merged while the first update is under way, so x = 2 is never
  // sent by itself.
  expect(sent().map(({ totems }) => totems.instancePositions.a?.x)).toEqual([1, 3])
  expect(preferences.saving).toBe(false)
})

// None of these has a token balance or the status 'ok', one of which `saveAnswer` asks for.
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

const place = (id: string) => ({ id, totemId: 'chair' })

/**
 * Modules are imported anew and have lost what they held in memory, as after closing the window.
 * Only the stubbed storage carries over.
 */
async function restart() {
  vi.resetModules()
  const restarted = await import('./usePreferences')
  startPreferences = restarted.usePreferences
  onTestFinished(() => void (startPreferences = usePreferences))
}

test.each(['before the next visit', 'during it', 'after a restart'])(
  'totems whose save is answered %s are kept, with those of another device',
  async (answered) => {
    let saved = buildZuzoPreference('owl', chairAt(0), 5)
    // Each update waits here until the test releases it, and changes the service's room only then.
    const held: (() => void)[] = []
    service.get.mockImplementation(async () => ({ exists: true, preference: saved }))
    service.update.mockImplementation(async (preference) => {
      await new Promise<void>((resolve) => held.push(resolve))
      // The round trip through JSON gives the service its own copy without undefined fields, as
      // sending it would.
      saved = JSON.parse(JSON.stringify(preference))
      return { tokenBalance: 1 }
    })
    const ids = ({ instances }: { instances: { id: string }[] }) => instances.map(({ id }) => id)
    const first = await loaded()
    for (const id of ['b', 'c', 'd']) {
      first.room.instances = [...first.room.instances, place(id)]
      void first.preferences.saveZuzoPreference()
    }
    // Three saves were made, but only one update may be under way at a time.
    await expect.poll(() => held.length).toBe(1)
    first.leave()
    if (answered === 'before the next visit') held.pop()?.()
    if (answered === 'after a restart') await restart()

    const { room, preferences } = await loaded()
    // The service may still have only the first chair at this point. The others must then come
    // from the changes that are not yet confirmed.
    expect(ids(room)).toEqual(['a', 'b', 'c', 'd'])
    // Releasing one update lets the next begin, so the releases have to go on until nothing is
    // being saved.
    const answering = setInterval(() => held.shift()?.())
    onTestFinished(() => clearInterval(answering))
    await expect.poll(() => preferences.saving).toBe(false)
    // The chair is put straight into the service's room, without the open page hearing of it. The
    // next save must keep it while it removes `c` and adds `e`.
    saved.totems.instances.push(place('elsewhere'))
    room.instances = [...room.instances.filter(({ id }) => id !== 'c'), place('e')]
    await preferences.saveZuzoPreference()
    expect(ids(saved.totems)).toEqual(['a', 'b', 'd', 'e', 'elsewhere'])
  },
)

test('an update that an earlier window had sent undoes nothing when it arrives late', async () => {
  let saved = buildZuzoPreference('owl', chairAt(0), 5)
  const ids = () => saved.totems.instances.map(({ id }) => id)
  const take = async (preference: ZuzoPreference) => {
    saved = structuredClone(preference)
    return { tokenBalance: 1 }
  }
  service.get.mockImplementation(async () => ({ exists: true, preference: saved }))
  // The first update is never answered, so it stays on record as one that may still arrive. Later
  // ones are taken at once.
  service.update.mockReturnValueOnce(new Promise(() => {})).mockImplementation(take)
  const first = await loaded()
  first.room.instances = [...first.room.instances, place('b')]
  void first.preferences.saveZuzoPreference()
  await expect.poll(sent).toHaveLength(1)
  first.leave()

  await restart()
  const second = await loaded()
  await expect.poll(ids).toEqual(['a', 'b'])
  second.room.instances = [...second.room.instances, place('c')]
  await second.preferences.saveZuzoPreference()
  expect(ids()).toEqual(['a', 'b', 'c'])
  // The first window's room of `a` and `b` now arrives and replaces the one with `c`. It is on
  // record as sent before the latest room taken, so the next visit shows that latest room and
  // sends it again.
  await take(sent()[0] ?? expect.unreachable())

  const { room } = await loaded()
  expect(room.instances.map(({ id }) => id)).toEqual(['a', 'b', 'c'])
  await expect.poll(ids).toEqual(['a', 'b', 'c'])
  // The same room is now another device's wish.
  await take(sent()[0] ?? expect.unreachable())
  // The repair has struck the late room off the record. When the same room turns up once more,
  // nothing marks it as late, and it is accepted without an update.
  expect((await loaded()).room.instances).toHaveLength(2)
  expect(ids()).toEqual(['a', 'b'])
})

test('a totem keeps its growth until the service has a later one', async () => {
  const growth = { maxStage: 2, images: ['/a.png', '/b.png', '/c.png'] }
  const plant = sampleTotem({ id: 'plant', grow: 'water', growth })
  service.findTotems.mockResolvedValue({ totems: [plant] })
  const grownTo = (fields: object) => [{ id: 'a', totemId: 'plant', ...fields }]
  const answer = (fields: object) => {
    const room = { instances: grownTo(fields), positions: {} }
    service.get.mockResolvedValue({ exists: true, preference: buildZuzoPreference('owl', room, 5) })
  }
  const told = { growthStage: 1, growthUpdatedAt: 5 }
  const later = { growthStage: 2, growthUpdatedAt: 9 }
  answer({})
  // The growth is noted before the load, while the service's room has none. Its missing time
  // counts as 0, and 5 is later, so the growth is put back and sent.
  noteGrowth(uid, 'a', told)
  const { room, preferences } = await loaded()
  expect(room.instances).toEqual(grownTo(told))
  await expect.poll(() => preferences.saving).toBe(false)
  expect(sent()).toMatchObject([{ totems: { instances: grownTo(told) } }])

  // The service's time of 9 is later than the noted 5, so its stage 2 stands and no second update
  // follows.
  answer(later)
  expect((await loaded()).room.instances).toEqual(grownTo(later))
  expect(sent()).toHaveLength(1)
})

test('a change is made once more when another device undoes it, which had read the room before', async () => {
  service.get.mockResolvedValue(existing(0))
  const { room, preferences } = await loaded()
  const elsewhere = { instances: [...chairAt(0).instances, place('elsewhere')], positions: {} }
  const preference = buildZuzoPreference('owl', elsewhere, 8)
  // Whatever is sent, the next read returns the other device's room without `b`. The second update
  // is the one repair allowed; without that limit this test would go on sending.
  service.update.mockImplementation(async () => {
    service.get.mockResolvedValue({ exists: true, preference })
    return { tokenBalance: 1 }
  })
  room.instances = [...room.instances, place('b')]
  await preferences.saveZuzoPreference()
  const ids = sent().map(({ totems }) => totems.instances.map(({ id }) => id))
  expect(ids).toEqual([
    ['a', 'b'],
    ['a', 'b', 'elsewhere'],
  ])
})

test('a change that the service refuses twice no longer stands in the way of others', async () => {
  service.get.mockResolvedValue(existing(0))
  service.update.mockRejectedValue(new HttpError('Refused', 'status', 400))
  const { room, preferences } = await loaded()
  room.instances = [...room.instances, place('refused')]
  await preferences.saveZuzoPreference()
  // The next visit tries the refused change a second time, and then it is given up.
  const next = await loaded()
  await expect.poll(() => next.preferences.saving).toBe(false)
  // The reset also clears the recorded calls, so the empty list below speaks only of the last
  // visit.
  service.update.mockReset().mockResolvedValue({ tokenBalance: 1 })
  const last = await loaded()
  expect(last.room.instances).toHaveLength(1)
  expect(sent()).toEqual([])
})
