/*
 * Two maps play the host's settings store and the local storage, and outlive the stores built over
 * them. A new Pinia on the same maps thus acts as a restart, and `boot` reads both back in the
 * order host, then local storage.
 */
import { createPinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { useMainStore } from './mainStore'

const host = new Map<string, unknown>()
const local = new Map<string, string>()
const user = (uid: string) => ({ uid, emailVerified: true, providerData: [] })

/**
 * Follows the host's rule for empty values: null, false and "" remove the key, while 0 is kept, as
 * the theme needs.
 */
async function invoke(channel: string, argument: string) {
  if (channel === 'renderer->main:retrieveFromStore') return host.get(argument)
  const { key, val } = JSON.parse(argument)
  if (val || val === 0) host.set(key, val)
  else host.delete(key)
}

beforeEach(() => {
  host.clear()
  local.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => local.get(key) ?? null,
    setItem: (key: string, value: string) => local.set(key, value),
    removeItem: (key: string) => local.delete(key),
  })
  vi.stubGlobal('window', { ridevaBridge: { invoke } })
})

async function boot(store = useMainStore(createPinia())) {
  await store.bootHostStore()
  store.bootLocalStorage()
  return store
}

test('every setting survives a restart, and none a reset', async () => {
  const store = await boot()
  // A shallow copy, which shares the `selfTokens` object with the store. The token added below
  // shows up in it too, hence the explicit empty object in the last comparison.
  const defaults = { ...store.$state }
  await store.saveFirebaseUser(user('u'))
  await store.saveFirebaseUserUid('u')
  await store.saveSelectedLinkedAccountId('sync-1')
  await store.saveTrailingPaneSize(30)
  await store.saveLocale('ja')
  await store.savePasscode('digest')
  await store.saveTheme(2)
  await store.saveTimeout(5)
  await store.saveSeenOnboard(true)
  await store.saveIsTouchIdEnabled(true)
  await store.saveIsPassportEnabled(true)
  await store.saveHasWallpaper(true)
  await store.saveSpellchecker(false)
  store.saveDistanceUnit('imperial')
  store.saveTemperatureUnit('fahrenheit')
  store.saveAccent(7)
  store.saveFontFamily('verlag')
  store.saveFontSize('xl')
  store.saveLineHeight(1.75)
  // Eleven host settings with the user and the uid make 13 keys. The values saved above differ
  // from the defaults, since a default may leave no key behind.
  expect([host.size, local.size]).toEqual([13, 6])
  expect(Object.fromEntries(host)).toMatchObject({ seenOnboard: 'YES', spellchecker: 'NO' })
  expect((await boot()).$state).toEqual(store.$state)

  store.userIdToken = 'token'
  store.selfTokens['self-1'] = { url: 'https://home', syncDriveId: '1', apiToken: 'token' }
  await store.reset()

  expect([host.size, local.size]).toEqual([0, 0])
  // The locale and the pane size are gone from the host, yet the running window keeps them.
  expect(store.$state).toEqual({ ...defaults, selfTokens: {}, locale: 'ja', trailingPaneSize: 30 })
})

test('the system theme is stored as 0, and unreadable numbers boot as the defaults', async () => {
  local.set('lc_lineHeight', 'abc').set('lc_accent', 'abc')
  const store = await boot()
  await store.saveTheme(0)
  expect(host.get('theme')).toBe(0)
  expect(store.$state).toMatchObject({ lineHeight: 1.5, accent: 0, spellchecker: true })
})

test('a user who signs in during the boot is not replaced by the stored one', async () => {
  host.set('firebaseUser', user('stored'))
  const store = useMainStore(createPinia())
  const booting = boot(store)
  // The boot has already asked for the stored user at this point but has no answer yet, so this
  // assignment lands between the question and the reply.
  store.user = user('fresh')
  expect((await booting).user?.uid).toBe('fresh')
})
