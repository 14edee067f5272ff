import { statSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { accessibilityFaults } from '../harness/accessibility'
import { expect, test } from '../standins'
import { button, composer, goTo, openCompanion, OPENING } from './companionPage'

test.use({ appOptions: { fakeMedia: true } })

/** Gives a function that lists the kinds of the devices that are open. */
async function watchDevices(page: Page) {
  // The array stays in the page and is reached through a handle, so the returned function reads
  // the tracks' state at the time of its call. Streams opened before the replacement below are not
  // counted.
  const opened = await page.evaluateHandle(() => {
    const tracks: MediaStreamTrack[] = []
    // Without the binding, the browser would reject the call, as getUserMedia needs its own object
    // as receiver.
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await open(constraints)
      tracks.push(...stream.getTracks())
      return stream
    }
    return tracks
  })
  return () =>
    opened.evaluate((tracks) =>
      tracks.filter(({ readyState }) => readyState === 'live').map(({ kind }) => kind),
    )
}

test('a voice message is sent as a WAV file', async ({ app, page, standIns }) => {
  const { conversation } = await openCompanion(app, standIns)
  const openDevices = await watchDevices(page)
  await button(page, 'Start audio recording').press('Enter')
  await expect(page.getByRole('progressbar', { name: /^Recording [1-9]/ })).toBeVisible()
  // This Enter goes to whatever has the focus, so the focus must still be on a button that stops
  // the recording.
  await page.keyboard.press('Enter')

  await expect
    .poll(() => Object.values(conversation.messages))
    .toMatchObject([{ attachmentMetadata: [{ kind: 'audio' }] }])
  const [upload] = standIns.storage.objects.values()
  expect(upload?.contentType).toBe('audio/wav')
  // The content type is only a label. The first four bytes show that the sound really is in the
  // RIFF container of a WAV file.
  expect(upload?.bytes.toString('latin1', 0, 4)).toBe('RIFF')
  expect(upload?.bytes.length).toBeGreaterThan(48_000)
  expect(await openDevices()).toEqual([])
  expect(app.errors).toEqual([])
})

test('what is typed after a press on the buttons beside the chat is the next message', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  await button(page, 'Mute Zuzo voice').click()
  // Nothing has focused the composer here: the press on the button must hand the typing on to it.
  await page.keyboard.type('To begin with ')
  await button(page, 'Start audio recording').click()
  await button(page, 'Stop and send audio recording').click()
  await page.keyboard.type('And one more thing')
  await expect
    .poll(() => Object.values(conversation.messages))
    .toMatchObject([{ text: 'To begin with', attachmentMetadata: [{ kind: 'audio' }] }])
  await expect(composer(page)).toHaveValue('And one more thing')
  await button(page, 'Unmute Zuzo voice').press('Enter')
  await page.keyboard.type(', or two')
  await expect(composer(page)).toHaveValue('And one more thing, or two')
  // Backspace takes the last letter, "or two" becomes "or tw", and the "o" typed next completes it
  // again. Both keys must thus reach the composer from the button.
  await button(page, 'Mute Zuzo voice').press('Backspace')
  await page.keyboard.type('o')

  // Cutting empties the composer and keeps the words on the clipboard. Pasting them after the
  // return, without a click, then shows that the composer has the focus.
  for (const key of ['Control+a', 'Control+x']) await page.keyboard.press(key)
  await goTo(page, 'Timeline')
  await goTo(page, 'Zuzo')
  await expect(button(page, 'Mute Zuzo voice')).toBeEnabled(OPENING)
  await page.keyboard.press('Control+v')
  await expect(composer(page)).toHaveValue('And one more thing, or two')

  await button(page, 'Chat options').click()
  const choices = page.getByRole('menu')
  await expect(choices).toBeVisible()
  // These keys belong to the open menu. They may neither change the text nor send it.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  await expect(choices).toBeHidden()
  await expect(composer(page)).toHaveValue('And one more thing, or two')
})

test('a camera photo waits in the composer, also for the next start, and goes with the next message', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  const openDevices = await watchDevices(page)
  await button(page, 'Open camera').click()
  await expect(button(page, 'Take photo')).toBeEnabled()
  expect(await accessibilityFaults(page)).toEqual([])
  await button(page, 'Take photo').click()
  await page.keyboard.type('Look', { delay: 20 })
  await expect(composer(page)).toHaveValue('Look')
  await expect(button(page, 'Remove zuzo-photo-')).toBeVisible()
  expect(await openDevices()).toEqual([])
  expect(conversation.messages).toEqual({})
  const long = { name: 'long.mp3', mimeType: 'audio/mpeg', buffer: Buffer.alloc(4_000_000) }
  await page.locator('input[type=file]').setInputFiles(long)
  await button(page, 'Remove long.mp3').waitFor()

  const kept = join(app.userData, 'draftFiles', 'companionFiles.bin')
  // A missing file gives undefined, which fails the comparison and lets the poll go on. The kill
  // must wait for the file to grow, because SIGKILL leaves the app no time to write anything more.
  await expect
    .poll(() => statSync(kept, { throwIfNoEntry: false })?.size)
    .toBeGreaterThan(5_000_000)
  await app.quit('SIGKILL')
  const reopened = await app.start()
  await goTo(reopened, 'Zuzo')
  // With the sound removed, the photo alone must go with the message, and the sound must not be
  // uploaded.
  await button(reopened, 'Remove long.mp3').click(OPENING)
  await button(reopened, 'Send message').click()
  await expect
    .poll(() => Object.values(conversation.messages))
    .toMatchObject([{ text: 'Look', attachmentMetadata: [{ kind: 'image' }] }])
  expect([...standIns.storage.objects.values()]).toMatchObject([{ contentType: 'image/jpeg' }])
})

test('a recording that the end of the window cuts short waits for the next start', async ({
  app,
  page,
  standIns,
}) => {
  await openCompanion(app, standIns)
  await button(page, 'Start audio recording').click()
  const kept = join(app.userData, 'draftFiles', 'companionRecording.bin')
  await expect.poll(() => statSync(kept, { throwIfNoEntry: false })?.size).toBeGreaterThan(5000)
  await app.quit('SIGKILL')

  const reopened = await app.start()
  await goTo(reopened, 'Zuzo')
  await expect(button(reopened, 'Remove zuzo-recording-')).toHaveCount(1, OPENING)
  await button(reopened, 'Send message').click()
  await expect.poll(() => standIns.storage.objects.size).toBe(1)
  const [upload] = standIns.storage.objects.values()
  // A recording restored after the kill goes out as WebM, whereas one stopped in the ordinary way
  // is sent as WAV.
  expect(upload?.contentType).toBe('audio/webm')
  expect(upload?.bytes.length).toBeGreaterThan(3000)
})

test('no device stays open behind the page, and a recording waits there unsent', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  const openDevices = await watchDevices(page)

  await button(page, 'Start audio recording').click()
  await expect(button(page, 'Stop and send audio recording')).toBeVisible()
  expect(await openDevices()).toEqual(['audio'])
  await goTo(page, 'Timeline')
  await expect.poll(openDevices).toEqual([])

  await goTo(page, 'Zuzo')
  const recordings = button(page, 'Remove zuzo-recording-')
  await expect(recordings).toHaveCount(1, OPENING)
  await button(page, 'Start audio recording').click()
  // The page would stay as long as the focus is in the message.
  await button(page, 'Stop and send audio recording').focus()
  await page.context().setOffline(true)
  await expect(button(page, 'Stop and send audio recording')).toBeHidden()
  expect(await openDevices()).toEqual([])
  await page.context().setOffline(false)
  // One recording was cut short by leaving the page and the second by the lost network. Both must
  // wait as attachments.
  await expect(recordings).toHaveCount(2, OPENING)

  await button(page, 'Open camera').click()
  await expect.poll(openDevices).toEqual(['video'])
  // Without a click, which would close the popup by itself.
  await page.goBack()
  await expect.poll(openDevices).toEqual([])
  expect(conversation.messages).toEqual({})

  await goTo(page, 'Zuzo')
  await button(page, 'Open camera').click()
  await expect(button(page, 'Take photo')).toBeEnabled()
  await button(page, 'Take photo').click()
  // Going back right after the press leaves the photo little time, yet it must be attached on
  // return.
  await page.goBack()
  await goTo(page, 'Zuzo')
  await expect(button(page, 'Remove zuzo-photo-')).toHaveCount(1, OPENING)
})

test('another camera can be chosen, and its photo opens the closed chat for the words to it', async ({
  app,
  page,
  standIns,
}) => {
  await openCompanion(app, standIns)
  await button(page, 'Close chat').click()
  await button(page, 'Open camera').click()
  await expect(button(page, 'Take photo')).toBeEnabled()
  // Exact, because names otherwise match as parts and without regard to case, and "Open camera"
  // would match too.
  await page.getByRole('button', { name: 'Camera', exact: true }).click()
  await page.getByRole('menuitemradio').last().click()
  await expect(page.getByRole('menuitemradio')).toHaveCount(0)

  // The locator is resolved anew at each check, so every use below tests the focus along with the
  // text.
  const writing = page.locator('textarea:focus')
  await button(page, 'Take photo').click()
  await expect(writing).toHaveValue('')
  await page.keyboard.type('Look')
  await button(page, 'Remove zuzo-photo-').click()
  await expect(writing).toHaveValue('Look')
})
