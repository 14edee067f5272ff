/*
 * Checks how the companion page is reached, what it shows while the service fails or is slow, and
 * what remains once it is left. Two helpers look inside the browser: one wraps the window's timer
 * functions, the other asks the browser's debugger for listeners. The leak test compares a second
 * visit with a baseline taken after the first. The later tests set their faults after signing in
 * and before loading the page, so that the page's own requests meet them.
 */
import type { Page } from '@playwright/test'
import { createDriveKeys } from '@window/accounts/keys/driveKeys'
import { signIn, unlock } from '../accounts/signedIn'
import { ORIGIN } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { expectSteadyMemory } from '../harness/memory'
import { expect, test } from '../standins'
import { button, composer, goTo, messageList, openCompanion, OPENING, say } from './companionPage'

/** Gives a function that lists the timers set on the companion page that are still waiting. */
async function watchTimers(page: Page) {
  const waiting = await page.evaluateHandle(() => {
    const timers = new Map<number, string>()
    for (const name of ['setTimeout', 'setInterval'] as const) {
      // Keeps the original before it is replaced below, bound to the window because the browser's
      // timer functions refuse another receiver.
      const set = window[name].bind(window)
      const watched = (work: (...values: unknown[]) => void, delay = 0, ...values: unknown[]) => {
        // The callback can use id because it runs only after set has returned.
        const id: number = set(() => {
          // A timeout is over once it fires, so it is taken off the list before its work runs,
          // even if that work throws. An interval stays until it is cleared.
          if (name === 'setTimeout') timers.delete(id)
          work(...values)
        }, delay)
        // The database's client renews a timer for its statistics for as long as the window lives.
        const isOurs = location.pathname === '/zuzo' && !work.name.includes('reportStats')
        // The text holds the kind, the delay and the source of the callback, so a failing test
        // shows which timer was left.
        if (isOurs) timers.set(id, `${name} ${delay} ${work}`)
        return id
      }
      Object.assign(window, { [name]: watched })
    }
    // One function serves both kinds: browsers draw the ids of timeouts and intervals from the
    // same list, so either clear function can end either timer.
    const clear = window.clearTimeout.bind(window)
    const unwatch = (id: number) => {
      timers.delete(id)
      clear(id)
    }
    Object.assign(window, { clearTimeout: unwatch, clearInterval: unwatch })
    return timers
  })
  return () => waiting.evaluate((timers) => [...timers.values()])
}

/** The events that are listened to on the objects that outlive a page. */
async function lastingListeners(page: Page): Promise<string[]> {
  // Page scripts cannot call getEventListeners. It belongs to the console's command line, which a
  // debugger session can switch on for one evaluation.
  const session = await page.context().newCDPSession(page)
  // Listeners come grouped by type and are flattened to one name each. Two listeners for the same
  // event give two names, so an extra one shows up in the comparison.
  const { result } = await session.send('Runtime.evaluate', {
    expression: `[window, document, visualViewport, navigator.mediaDevices]
      .flatMap((target) => Object.values(getEventListeners(target)).flat())
      .map(({ type }) => type)`,
    includeCommandLineAPI: true,
    returnByValue: true,
  })
  await session.detach()
  // The database's client adds these two at every connection, and has no way to remove them.
  return result.value.filter((type: string) => !['online', 'offline'].includes(type)).sort()
}

test('leaving the page leaves no listener, timer or connection', async ({
  app,
  page,
  standIns,
}) => {
  const { database } = standIns.conversations
  const { conversation } = await openCompanion(app, standIns)
  // The first visit has loaded the libraries, which listen once and for all.
  await goTo(page, 'Timeline')
  // The baseline has to wait for the connection to close, or listeners of the visit that is ending
  // could be counted in it.
  await expect.poll(() => database.connectionCount).toBe(0)
  const listenersBefore = await lastingListeners(page)
  const waitingTimers = await watchTimers(page)

  await goTo(page, 'Zuzo')
  await say(page, 'Think about this')
  // The reply has begun and is never finished, so the page is left in the middle of it, with an
  // activity still on show.
  await expect.poll(() => conversation.activeMessageId).toBeTruthy()
  conversation.updateMetadata({ activity: { text: 'Reading your journal' } })
  await expect(messageList(page)).toContainText('Reading your journal')
  await expect(page).toHaveTitle('Zuzo')
  // Shows that both helpers notice a visit at all. Otherwise the empty results below would prove
  // nothing.
  expect(await waitingTimers()).not.toEqual([])
  expect(await lastingListeners(page)).not.toEqual(listenersBefore)

  await goTo(page, 'Timeline')
  await expect.poll(() => database.connectionCount).toBe(0)
  // Polled, because cleaning up may go on for a moment after the Timeline is shown.
  await expect.poll(() => lastingListeners(page)).toEqual(listenersBefore)
  await expect.poll(waitingTimers).toEqual([])
  await expect(page).not.toHaveTitle('Zuzo')
})

test('a visit leaves nothing in memory', async ({ app, page, standIns }) => {
  // The clips play in real time.
  test.slow()
  const { conversation } = await openCompanion(app, standIns)
  // Every visit has these thirty replies to show, so a chat that was not let go would weigh
  // something.
  for (let count = 0; count < 30; count++) conversation.answer('Well done!')
  // True once a clip has played and stopped. A clip that never started is paused as well, so the
  // played ranges have to be looked at too.
  const restedClips = () =>
    page
      .locator('.clipLayer')
      .evaluateAll((clips) =>
        clips.some((clip) => clip instanceof HTMLVideoElement && clip.paused && clip.played.length),
      )
  await expectSteadyMemory(page, async () => {
    await goTo(page, 'Zuzo')
    await expect(messageList(page)).toContainText('Well done!')
    await expect.poll(restedClips).toBe(true)
    // Each round ends with the chat gone, so whatever is still held belongs to a visit that is
    // over.
    await goTo(page, 'Timeline')
    await expect(messageList(page)).toBeHidden()
  })
})

test('the page leads from signing in, past an encrypted drive, to the chat', async ({
  page,
  standIns,
}) => {
  await goTo(page, 'Zuzo')
  await expect(page.getByRole('heading', { name: 'Your Zuzo is waiting' })).toBeVisible()
  expect(await accessibilityFaults(page)).toEqual([])

  const user = standIns.users.add()
  standIns.sync.addDrive(user, 'Secrets', await createDriveKeys('open sesame'))
  standIns.sync.addDrive(user, 'Everyday')
  await signIn(page, user)
  await unlock(page, 'open sesame')
  await expect(page.getByText('Zuzo needs a different Sync Drive')).toBeVisible()
  // Unlocking the encrypted drive is not enough to talk in it: until the switch, the service is
  // not asked for any conversation.
  expect(standIns.server.received(/conversations/)).toEqual([])

  await page.getByRole('button', { name: /Switch to Everyday/ }).click()
  await expect(composer(page)).toBeEditable()
  await page.getByRole('button', { name: 'Close chat' }).click()
  await composer(page).click()
  // Typing opens the chat. There must still be one composer, holding the whole word and the focus,
  // so no letter is lost on the way.
  await page.keyboard.type('Hello')
  await expect(messageList(page)).toBeVisible()
  await expect(composer(page)).toHaveCount(1)
  await expect(composer(page)).toHaveValue('Hello')
  await expect(composer(page)).toBeFocused()
})

test('with large type, the mascot and its buttons wait until the chat is closed', async ({
  app,
  page,
  standIns,
}) => {
  await openCompanion(app, standIns)
  const microphone = button(page, 'Start audio recording')
  await expect(microphone).toBeVisible()
  // As at a zoom of 125 % in the smallest window.
  await page.setViewportSize({ width: 720, height: 544 })
  // At 125 %, 720 by 544 stands for a window of 900 by 680.
  await expect(microphone).toBeHidden()
  await button(page, 'Close chat').click()
  // A ratio of 1 asks for the whole button to be in view, not just an edge of it.
  for (const name of ['Open Totems', 'View gem activity'])
    await expect(button(page, name)).toBeInViewport({ ratio: 1 })
})

test('a file dropped on the closed chat opens it and is attached', async ({
  app,
  page,
  standIns,
}) => {
  await openCompanion(app, standIns)
  await button(page, 'Close chat').click()
  // The event needs a DataTransfer that was made in the page, so it is built there and passed on
  // by its handle.
  const dataTransfer = await page.evaluateHandle(() => {
    const drag = new DataTransfer()
    drag.items.add(new File(['sound'], 'birds.mp3', { type: 'audio/mpeg' }))
    return drag
  })
  const overlay = page.getByText('Drop images, PDFs, or audio clips here to attach')
  await page.dispatchEvent('body', 'dragenter', { dataTransfer })
  await expect(overlay).toBeVisible()
  // No dragleave follows a drop, so the drop itself has to take the overlay away.
  await page.dispatchEvent('body', 'drop', { dataTransfer })
  await expect(button(page, 'Remove birds.mp3')).toBeVisible()
  await expect(overlay).toBeHidden()
})

test('earlier talk shows as soon as the service tells of it', async ({ page, standIns }) => {
  const user = standIns.users.add()
  const conversation = standIns.conversations.add(user, standIns.sync.addDrive(user).id)
  conversation.answer('Welcome back')
  await signIn(page, user)
  // The first request for the list fails and the page says so, yet the talk must appear without a
  // click or a reload.
  standIns.faults.fail('/conversations/list')
  await page.goto(`${ORIGIN}/zuzo`)
  await expect(page.locator('.snackbarView.visible')).toContainText('Request failed')
  await expect(page.getByText('Welcome back')).toBeVisible()
})

test('a drive that is listed late is talked in', async ({ page, standIns }) => {
  const user = standIns.users.add()
  const conversation = standIns.conversations.add(user, standIns.sync.addDrive(user).id)
  await signIn(page, user)
  standIns.faults.fail('/cloud/list', { times: Infinity })
  await page.goto(`${ORIGIN}/zuzo`)
  await expect(page.locator('.snackbarView.visible')).toContainText('Request failed')
  // It may well exist: nobody is asked to create another, and what is typed stays.
  await composer(page).fill('Good evening')
  await expect(button(page, 'Add Rideva Sync Drive')).toBeHidden()

  // Nothing is pressed after this, so the page has to ask for the drives again by itself. The
  // conversation counts as open once its path is listened to.
  standIns.faults.clear()
  await expect
    .poll(() => standIns.conversations.database.listenedPaths, OPENING)
    .toContainEqual(expect.stringContaining(conversation.livePath))
  await expect(composer(page)).toHaveValue('Good evening')
  await expect(button(page, 'Send message')).toBeEnabled()
})

test('a word typed on the way to a companion that is not there keeps no key', async ({ page }) => {
  // A promise runs its function at once, so release is already the real one when the next line is
  // done.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // Holds back the script of the companion page, so that the typing falls between the click and
  // the page's arrival.
  await page.route('**/ZuzoPage-*.js', (route) => released.then(() => route.continue()))
  await page.getByRole('link', { name: 'Zuzo' }).click()
  await page.keyboard.type('Hi')
  const field = page.getByRole('textbox', { name: 'Editor' })
  await expect(field).toBeFocused()
  release()
  await expect(button(page, 'Sign in')).toBeVisible(OPENING)
  // Nobody is signed in, so no composer takes over. The field that caught the typing has to go, or
  // it would go on taking keys.
  await expect(field).toHaveCount(0)
})
