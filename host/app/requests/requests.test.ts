/*
 * Drives the request channels from the outside, the way a page would, and compares the answers
 * with what the test platform recorded. Each test starts its own host, so stored values, spelling
 * languages and menus do not carry over. Failures are produced by swapping a single platform
 * method after the start, which works because the code under test looks the method up at each
 * call.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { HostContext } from '../context'
import { startTestHost } from '../testing/testHost'

/**
 * A function rather than a ready promise, so the rejection only comes into being when somebody
 * calls it and can handle it.
 */
const refuse = () => Promise.reject(new Error('refused'))

// The expected values follow the order of the requests below: Touch ID present, Windows Hello
// present, Touch ID prompt, camera status, Windows Hello check. On Linux the first two are false
// and the rest null.
test.each([
  ['darwin', [true, false, true, 'granted', null]],
  ['win32', [false, true, null, 'granted', true]],
  ['linux', [false, false, null, null, null]],
] as const)('%s offers its own system services only', async (os, expected) => {
  const { retrieve, handle, invoke } = await startTestHost({ os })
  const answers = await Promise.all([
    retrieve('hasTouchId'),
    retrieve('hasPassport'),
    handle({ key: 'promptTouchId' }),
    handle({ key: 'getMediaAccessStatus', mediaType: 'camera' }),
    invoke('renderer->main:handleMicrosoftPassport', { key: 'verify', message: 'Unlock' }),
  ])
  expect(answers).toEqual(expected)
})

test('a failed biometric prompt never unlocks', async () => {
  const mac = await startTestHost({ os: 'darwin' })
  mac.platform.biometrics.promptTouchId = refuse
  expect(await mac.handle({ key: 'promptTouchId' })).toBe(false)

  const { platform, invoke } = await startTestHost({ os: 'win32' })
  platform.biometrics.verifyWithWindowsHello = refuse
  const verify = (message: string) =>
    invoke('renderer->main:handleMicrosoftPassport', { key: 'verify', message })
  // The empty message gives undefined because the handler returns before it reaches the refusing
  // method. Only 'Unlock' gets that far and turns into false.
  expect([await verify('Unlock'), await verify('')]).toEqual([false, undefined])
})

test('the macOS position is checked, and given up after ten seconds', async () => {
  const { platform, retrieve } = await startTestHost({ os: 'darwin' })
  const fix = { src: 'corelocation', lat: 48.1, lng: 11.5 }
  const lookUp = vi.spyOn(platform.location, 'currentPosition')
  // Latitude 91 is just past the limit of 90, so the schema rejects the second answer and the
  // request yields null.
  lookUp.mockResolvedValueOnce(fix).mockResolvedValueOnce({ ...fix, lat: 91 })
  expect([await retrieve('location'), await retrieve('location')]).toEqual([fix, null])

  // Switched on only after the host has started and the first two lookups are done, so just the
  // timer of the last lookup is simulated.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  // This lookup never settles, which leaves the time limit as the only way out.
  lookUp.mockReturnValue(new Promise(() => {}))
  // Not awaited yet: the answer can only come once the clock below has been moved.
  const answer = retrieve('location')
  // The async variant also lets pending promises run, so the request can set its timer and then
  // see it fire.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(await answer).toBeNull()
  // The abort comes from the finally block in coreLocation and shows that the abandoned lookup is
  // told to stop.
  expect(lookUp.mock.lastCall?.[0].signal.aborted).toBe(true)
})

test('0 is stored, and other empty values remove the key', async () => {
  const { save, invoke } = await startTestHost()
  // A row with one element leaves stored undefined, meaning the key is gone. Each such row follows
  // one that stored something, so there is a value to remove: false removes 0, '' removes the
  // object and null removes 'x'.
  for (const [value, stored] of [[0, 0], [false], [{ a: 1 }, { a: 1 }], [''], ['x', 'x'], [null]]) {
    // On a plain object, assigning to this key would set the prototype instead of adding an entry,
    // so it also shows that any name works as a key.
    await save('__proto__', value)
    expect(await invoke('renderer->main:retrieveFromStore', '__proto__')).toEqual(stored)
  }
})

test('toggling the last spelling language away falls back to English', async () => {
  const { platform, handle } = await startTestHost()
  // The steps build on each other: 'de' is added to en-US, en-US is taken away, and taking 'de'
  // away would leave nothing, so en-GB steps in.
  for (const [lang, expected] of [
    ['de', ['en-US', 'de']],
    ['en-US', ['de']],
    ['de', ['en-GB']],
  ] as const) {
    await handle({ key: 'setSpellCheckerLanguages', lang })
    expect(platform.spellingLanguages).toEqual(expected)
  }
})

test('a reset goes on after a failure, and reports it', async () => {
  const later = vi.fn(async () => {})
  // The failing hook is registered first, since only then does a call to the second one prove that
  // the run went on.
  const feature = ({ onReset }: HostContext) => [refuse, later].forEach((hook) => onReset(hook))
  const { handle } = await startTestHost({ features: [feature] })
  expect(await handle({ key: 'reset' })).toBe(false)
  expect(later).toHaveBeenCalled()
})

test('jump-list tasks use their icon, or else the executable', async () => {
  const { platform, handle } = await startTestHost({ os: 'win32', isPackaged: true })
  const icons = join(platform.app.resourcesFolder, 'jumpIcons')
  mkdirSync(icons)
  // Only one of the two tasks gets an icon file, so 'settings' has to fall back to the executable.
  writeFileSync(join(icons, 'zuzo.ico'), '')
  const menuItems = ['zuzo', 'settings'].map((id) => ({ label: id, id }))

  expect(await handle({ key: 'setJumpList', menuItems })).toBe('ok')
  expect(platform.jumpList).toMatchObject([
    { args: '--new-window --jump-zuzo', iconPath: join(icons, 'zuzo.ico') },
    { args: '--new-window --jump-settings', iconPath: platform.app.executable },
  ])
})

// Suggestions come first with a separator of their own. Without any, that separator goes too, and
// without a misspelled word the 'Add' entry disappears together with the separator after it.
test.each([
  [['their', 'there'], 'thier', ['their', 'there', 'separator', 'Add', 'separator', 'Copy']],
  [[], 'thier', ['Add', 'separator', 'Copy']],
  [[], '', ['Copy']],
])('spelling entries for %j and %j', async (suggestions, misspelledWord, labels) => {
  const { platform, window, invoke } = await startTestHost()
  // Comes before the menu request because the suggestions and the word are reported here, while
  // the page's own items arrive separately.
  window.options.onContextMenu({ suggestions, misspelledWord })
  const items = [
    { role: 'spellchecker', label: 'Add' },
    { type: 'separator' },
    { role: 'copy', label: 'Copy' },
  ]
  await invoke('renderer->main:openContextMenu', JSON.stringify(items))
  expect(platform.popUps.flat().map((item) => item.label ?? item.type)).toEqual(labels)

  // Clicking every entry must replace the word once per suggestion, in order, and add it to the
  // dictionary once. With no word the dictionary stays empty, and its joined text equals ''.
  for (const item of platform.popUps.flat()) item.click?.()
  expect(window.replacements).toEqual(suggestions)
  expect(platform.dictionary.join()).toBe(misspelledWord)
})

test('log lines keep their order and stay in the log folder', async () => {
  const { platform, invoke } = await startTestHost({ os: 'win32' })
  const { userDataFolder } = platform.app
  // Sent together without waiting in between, so the order must come from the host: 'old' is
  // written, then cleared, and only then do a and b follow.
  await Promise.all([
    invoke('renderer->main:writeLog', { channel: 'old' }),
    invoke('renderer->main:clearLogs', {}),
    invoke('renderer->main:writeLog', { message: 'a' }),
    invoke('renderer->main:writeLog', { message: 'b' }),
    invoke('renderer->main:writeLog', { channel: '../escaped' }),
  ])
  const log = join('logFiles', 'misc.txt')
  // The listing is recursive and starts one level above the log folder, so a file created through
  // '../escaped' would show up here.
  const files = readdirSync(userDataFolder, { recursive: true, encoding: 'utf8' })
  expect(files.filter((path) => path.endsWith('.txt'))).toEqual([log])
  // Every line carries a time ending in Z and, on Windows, ends with a carriage return and a line
  // feed.
  expect(readFileSync(join(userDataFolder, log), 'utf8')).toMatch(/^\S+Z \| a\r\n\S+Z \| b\r\n$/)
})
