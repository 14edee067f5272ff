/*
 * Starts the complete host on a simulated platform and follows it through launches, locking,
 * closing and quitting. Tests act through bridge signals, platform events and requests, then read
 * what the window and the platform recorded. The operating system and the packaged state are set
 * per test, because many rules differ by them.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTestHost } from './testing/testHost'

const ACTION = 'main->renderer:postOpenWinMessage'

test('Windows: the window shows at appReady and gets a jump argument once', async () => {
  const { window, bridge } = await startTestHost({ os: 'win32', args: ['--jump-settings'] })
  // The window exists after the start but stays hidden until the page reports that it is ready.
  expect(window).toMatchObject({ visible: false, options: { width: 1000, height: 680 } })

  bridge.send('appReady', true)
  // The repeated signal posts the update status again but not the jump action, which is used up
  // the first time.
  bridge.send('appReady', true)

  const checking = ['main->renderer:autoUpdate', { status: 'checking-for-update' }]
  expect(window.visible).toBe(true)
  expect(window.posted).toEqual([checking, [ACTION, 'settings'], checking])
})

test('the next window opens with the stored size, theme and spell checker', async () => {
  const first = await startTestHost()
  await Promise.all([first.save('theme', 2), first.save('spellchecker', 'NO')])
  first.window.options.onResize({ width: 1200, height: 900 })
  // Quitting waits for the store to settle, so the second host can read what the first one saved.
  await first.quit()

  // Sharing the data folder is what makes this the next start of the same installation.
  const { window } = await startTestHost({ userDataFolder: first.platform.app.userDataFolder })
  expect(window.options).toMatchObject({
    width: 1200,
    height: 900,
    spellcheck: false,
    titleBar: { titleBarOverlay: { symbolColor: '#FFFFFF' } },
  })
})

// The drive payload wins even though a token and an e-mail address are present. A token without an
// address posts nothing, yet the window is raised all the same. The encoded %40 arrives as @.
test.each([
  ['--jump-zuzo', [[ACTION, 'zuzo']]],
  [
    'rideva-login://done?customToken=t&email=a%40b',
    [['main->renderer:signIn', { customToken: 't', email: 'a@b' }]],
  ],
  [
    'rideva-login://done?payload=drive&customToken=t&email=e',
    [['main->renderer:addGoogleDrive', {}]],
  ],
  ['rideva-login://done?customToken=t', []],
])('a second launch with %s raises the window', async (argument, posted) => {
  const { platform, window } = await startTestHost()
  window.minimize()
  platform.events.emit('secondLaunch', ['--new-window', argument])
  // Polled because emitting the event gives no promise to wait for.
  await expect.poll(() => window.focused).toBe(true)
  expect(window).toMatchObject({ placement: 'normal', posted })
})

test('the callback listener takes sign-in returns where no link scheme does', async () => {
  const packaged = await startTestHost({ os: 'darwin', isPackaged: true })
  // Port 0 tells the page that no listener runs. On macOS the link scheme brings the sign-in back.
  expect(await packaged.retrieve('httpPort')).toBe(0)

  const { retrieve, window } = await startTestHost({ os: 'linux', isPackaged: true })
  const base = `http://127.0.0.1:${await retrieve('httpPort')}`
  // Both paths get the same 204, but only '/done' has an effect, as the single posted message
  // below shows.
  for (const path of ['/other', '/done']) {
    expect((await fetch(`${base}${path}?payload=drive`)).status).toBe(204)
  }
  expect(window.posted).toEqual([['main->renderer:addGoogleDrive', {}]])
})

test.each([
  ['linux', 1],
  ['win32', 0],
] as const)('%s: the lock takes back what was selected, a start does not', async (os, cleared) => {
  const { window, bridge } = await startTestHost({ os })
  // The first lock and unlock belong to the start and must not clear anything. Only the second
  // lock counts, and it clears the selection on Linux but not on Windows.
  bridge.send('locked', true)
  bridge.send('locked', false)
  expect(window.selectionsCleared).toBe(0)
  bridge.send('locked', true)
  expect(window.selectionsCleared).toBe(cleared)
})

test('macOS: the application outlives its window, and a dock choice opens the next', async () => {
  const { platform, window, bridge, handle } = await startTestHost({ os: 'darwin' })
  await handle({ key: 'setMenu', menuItems: [{ label: 'New', postOpenWinMessage: 'newEntry' }] })
  window.close()
  // Null means no quit was requested, although the last window has gone.
  expect(platform.quitting).toBeNull()

  // The dock entry is chosen while no window is open. Together with 'activate' it must lead to one
  // new window, not two, hence the length of 2 including the closed one.
  platform.dockMenu[0]?.click?.()
  platform.events.emit('activate')
  // The new page reports ready before its messages are examined, since that signal hands over a
  // waiting action.
  bridge.send('appReady', true)

  expect(platform.windows).toHaveLength(2)
  expect(platform.windows[1]?.posted).toContainEqual([ACTION, 'newEntry'])
})

test.each(['linux', 'win32'] as const)(
  '%s: unsaved text guards the window until safeToClose',
  async (os) => {
    const { platform, window, bridge, handle } = await startTestHost({ os })
    await handle({ key: 'setClosable', closable: false })
    // The page asks to close while closing is blocked, so the window has to stay.
    bridge.send('manipulateWindow', 'close')
    expect(window.closed).toBe(false)

    await handle({ key: 'safeToClose' })
    expect(window.closed).toBe(true)
    // Off macOS, closing the last window also ends the application.
    expect(platform.quitting).not.toBeNull()
  },
)

test('shortcuts are held only while the window has the focus', async () => {
  // The lower-case setting ends up as the upper-case K in the registered shortcut.
  const { platform, window } = await startTestHost({ settings: { RIDEVA_DEV_TOOLS_KEY: 'k' } })
  platform.events.emit('focusChanged', true)
  platform.shortcuts.get('CommandOrControl+Shift+K')?.()
  expect(window.devToolsOpen).toBe(true)
  platform.events.emit('focusChanged', false)
  expect(platform.shortcuts.size).toBe(0)
})

test.each([false, true])(
  'a development server gets its tools; packaged: %j',
  async (isPackaged) => {
    // Nothing has to listen at this address. Only the setting matters, and a packaged application
    // ignores it.
    const settings = { RIDEVA_DEV_SERVER: 'http://127.0.0.1:9' }
    const { window } = await startTestHost({ isPackaged, settings })
    expect(window.options.devTools).toBe(!isPackaged)
  },
)

test('only web, mail and phone links and two settings panes are opened', async () => {
  const { platform, bridge } = await startTestHost({ os: 'darwin' })
  const pane = 'x-apple.systempreferences:com.apple.preference.'
  const allowed = [
    'https://a.test/',
    'mailto:a@b.test',
    'tel:123',
    `${pane}keyboard`,
    `${pane}security?Privacy_LocationServices`,
  ]
  // The last entry shares its prefix with the two permitted panes, so a check of the prefix alone
  // would let it through.
  const refused = ['file:///bin/sh', 'smb://host/share', 'javascript:1', '--help', `${pane}sharing`]
  // Refused links go first, and the exact comparison below shows that none of them was opened.
  for (const url of [...refused, ...allowed]) bridge.openLink(url)
  expect(platform.openedLinks).toEqual(allowed)
})

test.each([
  [{ isPackaged: true, id: 'G-ABCDEFGHIJ' }, 1],
  [{ isPackaged: false, id: 'G-ABCDEFGHIJ' }, 0],
  [{ isPackaged: true, id: '' }, 0],
])('page views sent with %j: %i', async ({ isPackaged, id }, count) => {
  // Replaces the global fetch so that no page view leaves the machine. It is restored afterwards
  // because other tests need the real one.
  const sent = vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response())
  onTestFinished(() => sent.mockRestore())
  const settings = { RIDEVA_ANALYTICS_ID: id, RIDEVA_ANALYTICS_SECRET: 's' }
  const { bridge } = await startTestHost({ isPackaged, settings })
  bridge.send('appReady', true)
  expect(sent).toHaveBeenCalledTimes(count)
})
