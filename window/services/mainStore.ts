/*
 * Keeps the session and the settings in one flat Pinia state, built from the user, the device and
 * two tables of defaults. Persisted values live in two places: the host's store, reached
 * asynchronously over the bridge, and local storage, reached at once. The boot actions copy them
 * into the state, the save actions update state and storage together, and `reset` runs the saves
 * with empty values. A key that is not stored reads as its default.
 */
import { ThemeMode, type TemperatureUnit } from '@shared/settings'
import { deepClone } from '@shared/values'
import { defineStore } from 'pinia'
import { bridge } from './host/bridge'
import { retrieve } from './host/retrieve'
import { deviceState, userState, type SignedInUser } from './sessionState'

/** Kept in the host's encrypted settings store. */
const HOST_DEFAULTS = {
  selectedLinkedAccountId: '',
  trailingPaneSize: 50,
  seenOnboard: false,
  spellchecker: true,
  locale: 'en',
  /** The passcode's digest. */
  passcode: null as string | null,
  isTouchIdEnabled: false,
  isPassportEnabled: false,
  hasWallpaper: false,
  theme: ThemeMode.SYSTEM as ThemeMode,
  /** Minutes until the auto-lock; -1 is never. */
  timeout: -1,
}

/** Kept in local storage, under `lc_` and their names. */
const DISPLAY_DEFAULTS = {
  distanceUnit: 'metric',
  temperatureUnit: 'celsius' as TemperatureUnit,
  accent: 0,
  fontFamily: 'gotham-rounded',
  fontSize: 'm',
  lineHeight: 1.5,
}

/**
 * A field added to the table reaches the state and these types by itself, but it also needs a line
 * in `bootHostStore` and one in `reset`.
 */
type HostSettings = typeof HOST_DEFAULTS
/**
 * Here `reset` walks the table, so a new field needs a line in `bootLocalStorage` alone.
 */
type DisplaySettings = typeof DISPLAY_DEFAULTS
type HostKey = keyof HostSettings | 'firebaseUser' | 'firebaseUserUid'
/**
 * Flags that are off by default: on is stored as `YES`, off as no key. `spellchecker` is on by
 * default and works the other way round, with `NO` or no key, so it is not among them.
 */
type Flag = 'seenOnboard' | 'isTouchIdEnabled' | 'isPassportEnabled' | 'hasWallpaper'

/**
 * Every falsy value counts as missing, so a stored theme of 0 comes back as the default, which is
 * the system's theme. The cast checks nothing at run time.
 */
async function read<T>(key: HostKey, fallback: T): Promise<T> {
  return ((await bridge.invoke('renderer->main:retrieveFromStore', key)) as T) || fallback
}

/** The host removes the key when the value is null, false or "". */
function write(key: HostKey, val: unknown): Promise<void> {
  return bridge.invoke('renderer->main:saveToStore', JSON.stringify({ key, val }))
}

const readFlag = async (key: Flag) => (await read<string>(key, '')) === 'YES'

const retrieveText = async (key: 'googleApiKey' | 'mapTilerKey' | 'googleAnalyticsSecret') =>
  (await retrieve(key)) ?? ''

/** `Promise.all` for a record: one wait for the host in place of one for each field. */
async function allOf<T extends object>(pending: T) {
  // The calls are already under way when they arrive here, so they overlap. Plain values pass
  // through `await` as they are. One rejection rejects the whole record, and the caller then
  // assigns nothing.
  const fields = Object.entries(pending).map(async ([key, value]) => [key, await value])
  return Object.fromEntries(await Promise.all(fields)) as { [K in keyof T]: Awaited<T[K]> }
}

/**
 * `settings` is the store itself, here and in the helpers below, so the assignment updates the
 * window at once, before the host has answered.
 */
function saveFlag(settings: HostSettings, key: Flag, on: boolean): Promise<void> {
  settings[key] = on
  return write(key, on ? 'YES' : null)
}

function saveInHost<Key extends keyof HostSettings>(
  settings: HostSettings,
  key: Key,
  value: HostSettings[Key] | null,
): Promise<void> {
  // The state gets the default in place of an empty value, while the host gets the value as given.
  // For a null theme the window shows the system's theme and the host drops the key.
  settings[key] = value || HOST_DEFAULTS[key]
  return write(key, value)
}

/** For what guards the journal: the window must not believe in a setting that the next start lacks. */
async function saveGuard<Key extends 'passcode' | 'timeout'>(
  settings: HostSettings,
  key: Key,
  value: HostSettings[Key] | null,
): Promise<void> {
  // If the host rejects the write, the line below is not reached: the old value stays in force and
  // the caller learns of the failure.
  await write(key, value)
  settings[key] = value || HOST_DEFAULTS[key]
}

function saveLocally<Key extends keyof DisplaySettings>(
  settings: DisplaySettings,
  key: Key,
  value: DisplaySettings[Key] | null,
): void {
  // An accent of 0 removes its key, which loses nothing, since 0 is also what a missing accent
  // boots as.
  settings[key] = value || DISPLAY_DEFAULTS[key]
  if (value) localStorage.setItem(`lc_${key}`, String(value))
  else localStorage.removeItem(`lc_${key}`)
}

/** Only a stock browser loads the pages over HTTP, and its windows bring their own title bar. */
const hasBrowserTitleBar = () => globalThis.location?.protocol === 'http:'

/** The session and the settings. Only its actions read and write persisted settings. */
export const useMainStore = defineStore('main', {
  // The spread copies the tables, whose values are all primitives, so changes to the state leave
  // them intact as defaults for later saves and boots.
  state: () => ({ ...userState(), ...deviceState(), ...HOST_DEFAULTS, ...DISPLAY_DEFAULTS }),

  getters: {
    /** False where the system's window controls lie over the page. */
    showSystemBar: (state) => hasBrowserTitleBar() || state.platform !== 'darwin',
    // Differs from `showSystemBar` only on a page loaded over HTTP: the bar counts as shown there,
    // but the browser draws it. On `darwin` otherwise both are false, and on other platforms both
    // are true.
    drawsSystemBar: (state) => !hasBrowserTitleBar() && state.platform !== 'darwin',
  },

  actions: {
    async bootSecretKeys() {
      // Assigned as one object after the last reply, so no reader meets a half-filled set of keys.
      this.secretKeys = await allOf({
        googleApiKey: retrieveText('googleApiKey'),
        mapTiler: retrieveText('mapTilerKey'),
        googleAnalyticsSecret: retrieveText('googleAnalyticsSecret'),
      })
    },

    async bootHostStore() {
      // `user` is taken out of the record so that the patch below cannot overwrite a newer one. A
      // user already present at the start saves the question to the host.
      const { user, ...settings } = await allOf({
        user: this.user ?? read<SignedInUser | null>('firebaseUser', null),
        firebaseUserUid: read<string | null>('firebaseUserUid', null),
        seenOnboard: readFlag('seenOnboard'),
        spellchecker: read<string>('spellchecker', '').then((value) => value !== 'NO'),
        trailingPaneSize: read('trailingPaneSize', HOST_DEFAULTS.trailingPaneSize),
        selectedLinkedAccountId: read('selectedLinkedAccountId', ''),
        locale: read('locale', HOST_DEFAULTS.locale),
        passcode: read('passcode', HOST_DEFAULTS.passcode),
        isTouchIdEnabled: readFlag('isTouchIdEnabled'),
        isPassportEnabled: readFlag('isPassportEnabled'),
        hasWallpaper: readFlag('hasWallpaper'),
        theme: read('theme', HOST_DEFAULTS.theme),
        timeout: read('timeout', HOST_DEFAULTS.timeout),
      })
      // The sign-in service may have answered in the meantime.
      this.user ??= user
      // The settings, unlike the user, take the stored values whatever the state holds by now, so
      // saves belong after the boot.
      this.$patch(settings)
    },

    bootLocalStorage() {
      // A missing key gives "", which the `||` below turns into the default.
      const stored = (key: keyof DisplaySettings) => localStorage.getItem(`lc_${key}`) ?? ''
      this.distanceUnit = stored('distanceUnit') || DISPLAY_DEFAULTS.distanceUnit
      this.temperatureUnit = stored('temperatureUnit') === 'fahrenheit' ? 'fahrenheit' : 'celsius'
      // Text that is no number parses to `NaN`, which is falsy too: `abc` boots as accent 0, and
      // the same text as a line height boots as 1.5.
      this.accent = Number.parseInt(stored('accent'), 10) || DISPLAY_DEFAULTS.accent
      this.fontFamily = stored('fontFamily') || DISPLAY_DEFAULTS.fontFamily
      this.lineHeight = Number.parseFloat(stored('lineHeight')) || DISPLAY_DEFAULTS.lineHeight
      this.fontSize = stored('fontSize') || DISPLAY_DEFAULTS.fontSize
    },

    async saveFirebaseUser(user: SignedInUser | null) {
      this.user = deepClone(user)
      await write('firebaseUser', this.user)
    },
    async saveFirebaseUserUid(uid: string | null) {
      this.firebaseUserUid = uid
      await write('firebaseUserUid', uid)
    },
    async saveSelectedLinkedAccountId(id: string | null) {
      await saveInHost(this, 'selectedLinkedAccountId', id)
    },
    /** Null forgets the stored size and leaves the running window as it is. */
    async saveTrailingPaneSize(size: number | null) {
      if (size) this.trailingPaneSize = size
      await write('trailingPaneSize', size)
    },
    /** Null forgets the stored locale and leaves the running window as it is. */
    async saveLocale(code: string | null) {
      if (code) this.locale = code
      await write('locale', code)
    },
    async savePasscode(digest: string | null) {
      await saveGuard(this, 'passcode', digest)
    },
    async saveTheme(mode: ThemeMode | null) {
      await saveInHost(this, 'theme', mode)
    },
    async saveTimeout(minutes: number | null) {
      await saveGuard(this, 'timeout', minutes)
    },
    async saveSeenOnboard(seen: boolean) {
      await saveFlag(this, 'seenOnboard', seen)
    },
    async saveIsTouchIdEnabled(enabled: boolean) {
      await saveFlag(this, 'isTouchIdEnabled', enabled)
    },
    async saveIsPassportEnabled(enabled: boolean) {
      await saveFlag(this, 'isPassportEnabled', enabled)
    },
    async saveHasWallpaper(present: boolean) {
      await saveFlag(this, 'hasWallpaper', present)
    },
    async saveSpellchecker(enabled: boolean) {
      this.spellchecker = enabled
      // On is the default and needs no key, so null removes an earlier `NO`.
      await write('spellchecker', enabled ? null : 'NO')
    },

    saveDistanceUnit(unit: string | null) {
      saveLocally(this, 'distanceUnit', unit)
    },
    saveTemperatureUnit(unit: TemperatureUnit | null) {
      saveLocally(this, 'temperatureUnit', unit)
    },
    saveAccent(index: number | null) {
      saveLocally(this, 'accent', index)
    },
    saveFontFamily(key: string | null) {
      saveLocally(this, 'fontFamily', key)
    },
    saveFontSize(key: string | null) {
      saveLocally(this, 'fontSize', key)
    },
    saveLineHeight(factor: number | null) {
      saveLocally(this, 'lineHeight', factor)
    },

    /** Forgets the user and every persisted setting, as the sign-out requires. */
    async reset() {
      // Session data leaves the state before the first wait, so the window need not wait for the
      // host to forget the user.
      Object.assign(this, userState())
      // Each write waits for the one before it. A rejection ends the reset there and reaches the
      // caller, with the later settings untouched.
      await this.saveFirebaseUser(null)
      await this.saveFirebaseUserUid(null)
      await this.saveSelectedLinkedAccountId('')
      await this.saveTrailingPaneSize(null)
      await this.saveSeenOnboard(false)
      await this.saveLocale(null)
      await this.savePasscode(null)
      await this.saveIsTouchIdEnabled(false)
      await this.saveIsPassportEnabled(false)
      await this.saveHasWallpaper(false)
      await this.saveTheme(null)
      await this.saveTimeout(null)
      // True is the value that removes the key here, where the flags above take false.
      await this.saveSpellchecker(true)
      for (const key of Object.keys(DISPLAY_DEFAULTS)) {
        saveLocally(this, key as keyof DisplaySettings, null)
      }
    },
  },
})

export type MainStore = ReturnType<typeof useMainStore>
