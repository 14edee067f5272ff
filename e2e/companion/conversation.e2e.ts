import { setTimeout as delay } from 'node:timers/promises'
import { samplePicture } from '@host/media/testing/samples'
import type { Page } from '@playwright/test'
import type { DraftName } from '@shared/channels/app'
import type { ZuzoReplyRequest } from '@window/companion/conversation/requests'
import { signIn, signInWithDrive } from '../accounts/signedIn'
import { startEntry } from '../editor/entryEditor'
import { accessibilityFaults } from '../harness/accessibility'
import { enterThrice } from '../harness/keys'
import { expect, test, type StandIns } from '../standins'
import { composer, goTo, messageList, openCompanion, OPENING, say } from './companionPage'

const UNCERTAIN = 'Delivery is uncertain. Send again to retry.'

/**
 * Exact, unlike the helper of the same name in companionPage, which also accepts the beginning of
 * a name. Short labels such as 'Home' or 'Pat' could otherwise match longer ones.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/**
 * Lists the bodies in the order of their arrival. A dropped call is listed too, which lets a test
 * compare a message with its repetition.
 */
function repliesSent({ server }: StandIns) {
  return server.received('/conversations/reply').map((sent) => sent.json<ZuzoReplyRequest>())
}

async function attach(page: Page, name: string, mimeType: string, buffer: Buffer) {
  await page.getByLabel('Choose chat attachments').setInputFiles({ name, mimeType, buffer })
  // The button appears once the file is taken up. Sending before that could leave the file out of
  // the message.
  await expect(button(page, `Remove ${name}`)).toBeVisible()
}

async function attachPhoto(page: Page) {
  await attach(page, 'lake.jpg', 'image/jpeg', await samplePicture(2048, 1024).jpeg().toBuffer())
}

function pdfSaying(words: string): Buffer {
  // The words stand unescaped between the parentheses of a PDF string, so they may hold no
  // backslash and no unpaired parenthesis.
  return Buffer.from(`%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]/Contents 4 0 R
/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>> endobj
4 0 obj <</Length ${words.length + 27}>> stream
BT /F 12 Tf 20 90 Td (${words})Tj ET
endstream endobj
trailer <</Root 1 0 R>>`)
}

test('a first message with a photo and a PDF is answered live', async ({ app, page, standIns }) => {
  await page.context().setGeolocation({ latitude: 60.39, longitude: 5.32 })
  await signInWithDrive(app, standIns)
  await goTo(page, 'Zuzo')
  // The weather must have arrived before the message is sent, since the request is expected to
  // carry it in its context.
  await expect(button(page, 'Current temperature: 21 °C')).toBeEnabled()
  await attachPhoto(page)
  await composer(page).focus()
  await page.getByRole('img', { name: 'lake.jpg' }).click()
  await expect(composer(page), 'after a press on the photo').toBeFocused()
  await attach(page, 'plan.pdf', 'application/pdf', pdfSaying('Leave at dawn'))
  await say(page, 'Look at **this**')

  const list = messageList(page)
  await expect(list.getByText(/is thinking…/)).toBeVisible()
  await expect(composer(page)).toHaveValue('')
  // The photo was made with a width of 2048, so a natural width of 512 means that the list shows a
  // reduced copy.
  await expect(list.getByRole('img', { name: 'lake.jpg' })).toHaveJSProperty('naturalWidth', 512)
  await expect(list).toContainText(/Look at this\s*plan.pdf\s*2 attachments/)
  // The PDF travels as text: its name and extracted words are appended to the message, and the
  // pattern requires the words to be the very end. The array also demands exactly one request.
  expect(repliesSent(standIns)).toMatchObject([
    {
      message: expect.stringMatching(/Filename: plan.pdf\nExtracted text:\nLeave at dawn$/),
      context: { weather: { code: 'w01d', lat: 60.39 } },
    },
  ])

  const conversation = standIns.conversations.all[0]!
  expect(conversation.context).toMatchObject({ location: { name: 'Harbour Street, Bergen' } })
  await button(page, 'Close chat').click()
  // The answer mixes Markdown that should show with HTML that should not. The tab in
  // "java\tscript" matters because browsers drop tabs when they read an address, so the link would
  // still run as a script.
  conversation.answer(
    'A *calm* [lake](https://example.com). <a href="file:///etc/passwd">Open</a>' +
      '<meta http-equiv="refresh" content="0;url=/calendar"><base href="https://example.com">' +
      '<a href="java\tscript:alert(1)" onclick="alert(1)" style="position:fixed">Run</a>' +
      '<iframe src="https://example.com"></iframe><img alt="" src="data:image/svg+xml,<svg/>">' +
      `![map](${standIns.server.origin}/map.png?words)`,
  )
  // Only the https link stays a link, and the remote picture becomes one under its alternative
  // text. The file and script addresses must not be links. The picture's server must see no
  // request, so nothing is fetched until someone follows the link.
  await expect(list.getByRole('link')).toHaveText(['lake', 'map'])
  await expect(list.locator('meta, base, iframe, [onclick], a[style], [src*=svg]')).toHaveCount(0)
  expect(standIns.server.received('/map.png')).toEqual([])
  await expect(list.getByText(/is thinking…/)).toBeHidden()
  expect(await accessibilityFaults(page)).toEqual([])

  await goTo(page, 'Timeline')
  await goTo(page, 'Zuzo')
  await expect(list.getByRole('img', { name: 'lake.jpg' })).toBeVisible()
  // As the lock does.
  await page.reload()
  await expect(list.getByRole('img', { name: 'lake.jpg' })).toBeVisible(OPENING)
})

test('a picture without a background shows on white', async ({ app, page, standIns }) => {
  await openCompanion(app, standIns)
  await attach(page, 'logo.png', 'image/png', await samplePicture().ensureAlpha(0).png().toBuffer())
  const pixel = await page.getByRole('img', { name: 'logo.png' }).evaluate((image) => {
    // The canvas starts out transparent and takes only the picture's top left pixel. An opaque
    // white result therefore comes from the picture itself and not from a white page behind it.
    const context = new OffscreenCanvas(1, 1).getContext('2d')!
    context.drawImage(image as HTMLImageElement, 0, 0)
    return [...context.getImageData(0, 0, 1, 1).data]
  })
  expect(pixel).toEqual([255, 255, 255, 255])
})

test('no reply holds the window up', async ({ app, page, standIns }) => {
  const { conversation } = await openCompanion(app, standIns)
  for (const repeated of ['> ', 'www.', 'Rain\n\n']) {
    conversation.answer(repeated.repeat(300_000 / repeated.length))
    // The short answer can only be seen once the window has got past the long one, so its
    // appearance measures the delay.
    conversation.answer(`After ${repeated}`)
    await expect(messageList(page)).toContainText(`After ${repeated}`.trim(), { timeout: 60_000 })
  }
  // The three long answers come to 900,000 characters, so the list must not hold them in full.
  expect((await messageList(page).textContent())?.length).toBeLessThan(350_000)
  await composer(page).fill('Still here')
  await expect(composer(page)).toHaveValue('Still here')
})

test('a long talk opens with its end, and goes back as far as one reads', async ({
  app,
  page,
  standIns,
}) => {
  // The messages have to exist before the page is opened, so this test does not use openCompanion,
  // which opens an empty conversation.
  const { user, drive } = await signInWithDrive(app, standIns)
  const conversation = standIns.conversations.add(user, drive.id)
  for (let line = 1; line <= 150; line++) {
    conversation.write(`line${line}`, { role: 'assistant', text: `Line ${line}` })
  }
  await goTo(page, 'Zuzo')
  const list = messageList(page)
  const line = (number: number) => list.getByText(`Line ${number}`, { exact: true })
  await expect(line(150)).toBeInViewport(OPENING)
  // The list opens with the last 60 messages, 91 to 150. Reading back adds 31 to 90 and then 1 to
  // 30.
  await expect(line(90)).toHaveCount(0)

  await expect(list).not.toHaveClass(/moreBelow/)
  // As while zooming, when the browser moves the list with each new size.
  await list.evaluate(async (element) => {
    for (const width of ['95%', '90%', '85%']) {
      element.style.width = width
      element.scrollTop -= 200
      // Three frames give the layout, the observers and the scroll handlers time to react before
      // the next size.
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    }
  })
  await expect(list).not.toHaveClass(/moreBelow/)

  // As when cited entries take less room than was kept for them, while the list is on its way to a reply.
  await list.evaluate(async (element) => {
    const frames = async () => {
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    }
    const rows = element.firstElementChild!.children
    const setHeight = (at: number, height: string) =>
      (rows[at] as HTMLElement).style.setProperty('min-height', height)
    setHeight(1, '400px')
    await frames()
    // The listener is set before the last row grows. Set afterwards, it could miss the first
    // scroll event and wait for nothing.
    const moved = new Promise((resolve) =>
      element.addEventListener('scroll', resolve, { once: true }),
    )
    setHeight(rows.length - 1, '900px')
    await moved
    // The row above shrinks while the list is still scrolling, which moves the end it was heading
    // for. The last row then grows once more, and the list must still finish at the bottom.
    setHeight(1, '')
    await frames()
    setHeight(rows.length - 1, '1200px')
    await frames()
  })
  await expect(list).not.toHaveClass(/moreBelow/)

  // At once to the greeting or the very top, as by the scroll bar.
  for (const [top, reached] of [
    [40, 91],
    [0, 31],
  ] as const) {
    await list.evaluate((element, top) => element.scrollTo({ top, behavior: 'instant' }), top)
    await expect(line(reached - 1)).toBeAttached()
    await expect(line(reached)).toBeInViewport()
  }

  // As when another program has covered the window.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await list.evaluate(async () => {
    for (const value of ['hidden', 'visible']) {
      // An own property on the document hides the browser's value, so the page believes it was
      // covered and shown again once the event fires.
      Object.defineProperty(document, 'visibilityState', { configurable: true, value })
      document.dispatchEvent(new Event('visibilitychange'))
      for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    }
  })
  await expect(line(31)).toBeInViewport()

  // As when one goes on talking on the phone.
  conversation.receive('phone', { text: 'And today?' })
  await expect(list.getByRole('status')).toHaveClass('px-2')
  await list.evaluate(async () => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  })
  // The message from the phone arrives while one reads further up, and must not pull the list
  // down.
  await expect(line(31)).toBeInViewport()
  conversation.answer('Today, too')

  await expect(async () => {
    await list.press('Home')
    await expect(line(1)).toBeInViewport({ timeout: 1000 })
  }).toPass()

  // With the call held, the message must appear before the service has answered. Sending also has
  // to bring the list from its top back to its end.
  const { release } = standIns.faults.stall('/conversations/reply')
  await say(page, 'That was long ago')
  await expect(list.getByText('That was long ago')).toBeInViewport()
  release()
})

test('whoever reads back keeps the place while the cited entries above it load', async ({
  app,
  page,
  standIns,
}) => {
  const { user, drive } = await signInWithDrive(app, standIns)
  const conversation = standIns.conversations.add(user, drive.id)
  const entryIds = ['e1', 'e2', 'e3', 'e4', 'e5']
  conversation.write('citing', { role: 'assistant', text: 'These', entryIds })
  for (let line = 1; line <= 40; line++) {
    conversation.write(`line${line}`, { role: 'assistant', text: `Line ${line}` })
  }
  await goTo(page, 'Zuzo')
  const list = messageList(page)
  await expect(list.getByText('Line 40')).toBeInViewport(OPENING)
  await expect(list).not.toHaveClass(/moreBelow/)
  const below = list.getByText('Line 1', { exact: true })
  // Without a box the place is NaN, and a comparison with NaN fails. A line that has vanished thus
  // cannot pass for one that stayed put.
  const placeOf = async () => (await below.boundingBox())?.y ?? Number.NaN
  await below.evaluate((element) => {
    element.scrollIntoView({ behavior: 'instant', block: 'center' })
  })
  const place = await placeOf()
  // All five citations end in this notice, which changes the height above the line being read.
  // Only then is the place measured again, with less than two pixels allowed for rounding.
  await expect(list.getByText('could not be loaded')).toHaveCount(5)
  expect(Math.abs((await placeOf()) - place)).toBeLessThan(2)
})

test('an uncertain delivery is resent as the same message, also after reconnecting', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  standIns.faults.drop('/conversations/reply')
  await attachPhoto(page)
  await expect(composer(page)).toBeFocused()
  await say(page, 'Are you there?')
  await expect(page.getByText(UNCERTAIN)).toBeVisible()
  const notice = page.locator('.snackbarView.visible')
  // These offsets give the place in the layout and leave out transforms, so a notice still sliding
  // in is measured where it will come to rest.
  const bottom = await notice.evaluate((it: HTMLElement) => it.offsetTop + it.offsetHeight)
  const sendButton = await button(page, 'Send message').boundingBox()
  expect(bottom, 'of the notice, above the button').toBeLessThan(sendButton?.y ?? 0)

  // Sending leaves the focus in the field, which would stay.
  await expect(composer(page)).toBeFocused()
  await composer(page).blur()
  await page.context().setOffline(true)
  await expect(page.getByText('Zuzo is taking a quiet break')).toBeVisible()
  await page.context().setOffline(false)
  await expect(page.getByText(UNCERTAIN)).toBeVisible()
  await expect(composer(page)).toHaveValue('Are you there?\n')

  // This time the message arrives, and only the service's answer to the call is lost.
  standIns.faults.loseAnswer('/conversations/reply')
  await button(page, 'Send message').click()
  // The service has the message although the window never heard so from the call. The window must
  // learn it from the conversation, show the message once and empty the composer.
  await expect.poll(() => conversation.activeMessageId).toBeTruthy()
  await expect(messageList(page).getByText('Are you there?')).toHaveCount(1)
  conversation.answer('I am here.')
  await expect(button(page, 'React to Zuzo')).toBeEnabled()
  await expect(composer(page)).toHaveValue('')

  const [first, ...later] = repliesSent(standIns)
  // Both requests must be equal, including the clientId, and there must be just two. The photo
  // likewise may be stored only once.
  expect(later).toEqual([first])
  expect(standIns.storage.objects.size).toBe(1)
})

test('a message that arrives without an answer leaves the next one alone', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  // The executor runs at once, so the real resolver has replaced this empty function before
  // anything can call it.
  let fail = () => {}
  const failed = new Promise<void>((resolve) => (fail = resolve))
  standIns.faults.answerOddly('/conversations/reply', async () => {
    await failed
    return new Response(null, { status: 502 })
  })
  await attachPhoto(page)
  await say(page, 'First message')
  await expect.poll(() => repliesSent(standIns)).toHaveLength(1)
  // The id has to contain the clientId of the request, so that the window can recognise its own
  // message in the conversation.
  const id = `user_1_${repliesSent(standIns)[0]?.clientId}`
  // The conversation names the message as active while its call is still open. That is enough to
  // empty the composer, and the later 502 must not bring the old words or the photo back.
  conversation.updateMetadata({ status: 'thinking', activeMessageId: id })
  await expect(composer(page)).toHaveValue('')
  await composer(page).fill('Second thought')
  fail()
  await expect(page.locator('.snackbarView.visible')).toContainText('502')

  conversation.write(id, { role: 'user', text: 'First message' })
  conversation.answer('One moment')
  await expect(messageList(page)).toContainText('One moment')
  await expect(button(page, 'Send message')).toBeEnabled()
  await expect(composer(page)).toHaveValue('Second thought')
  await expect(button(page, 'Remove lake.jpg')).toHaveCount(0)

  standIns.faults.clear()
  await button(page, 'Send message').click()
  await expect(messageList(page)).toContainText('Second thought')
  // It is shown before it has arrived.
  const second = { message: 'Second thought', attachmentCount: 0 }
  await expect.poll(() => repliesSent(standIns)[1]).toMatchObject(second)
})

test('one message after another goes with Enter, slowly or in a hurry', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  const sent = () => repliesSent(standIns).map(({ message }) => message)
  await composer(page).focus()
  await page.keyboard.type('First\n')
  await expect.poll(sent).toEqual(['First'])
  conversation.answer('Yes?')
  await expect(messageList(page)).toContainText('Yes?')
  await page.keyboard.type('Second')
  // The answer is shown a moment before the companion is free.
  await expect(button(page, 'Send message')).toBeEnabled()
  // The first Enter sends "Second". "Third" is then typed while the companion is busy, so its two
  // Enters must neither send it nor add line breaks, and the composer still holds plain "Third"
  // afterwards.
  await page.keyboard.type('\nThird\n\n')
  await expect.poll(sent).toEqual(['First', 'Second'])
  conversation.answer('Go on.')
  await expect(messageList(page)).toContainText('Go on.')
  await expect(composer(page)).toHaveValue('Third')
  await expect(button(page, 'Send message')).toBeEnabled()
  await page.keyboard.press('Enter')
  await expect.poll(sent).toEqual(['First', 'Second', 'Third'])
  await expect(composer(page)).toBeFocused()
})

test('an entry whose writer has not seen it close goes on in no message', async ({
  app,
  page,
  standIns,
}) => {
  await openCompanion(app, standIns)
  await composer(page).fill('Half')
  const editor = await startEntry(app)
  await editor.type('Dear diary,')
  await page.keyboard.press('Control+s')
  await expect(editor.dialog).toBeHidden()
  // The words come right after the save, when the writer still believes the entry to be open. They
  // must not slip into the composer, and the Enter must not send "Half".
  await page.keyboard.type('I told nobody.\n')
  await expect(composer(page)).toHaveValue('Half')

  // Pressing a key on the composer focuses it on purpose. From then on typing counts again, and
  // this message is the only one sent.
  await composer(page).press('End')
  await page.keyboard.type(' a thought\n')
  await expect.poll(() => repliesSent(standIns)).toMatchObject([{ message: 'Half a thought' }])
})

test('a message that another device kept from arriving comes back after a crash', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  const call = standIns.faults.stall('/conversations/reply')
  await attachPhoto(page)
  await say(page, 'First message')
  await call.reached
  conversation.receive('other', { text: 'From the phone' })
  await expect(messageList(page)).toContainText('From the phone')
  await composer(page).fill('Second thought')
  // Asks the host for the draft directly, as the page does not show whether it has been kept.
  const retrieve = (name: DraftName) => app.invoke('renderer->main:retrieveDraft', name)
  const kept = async (name: DraftName, words: string) => {
    await expect.poll(() => retrieve(name)).toContain(words)
    // The host answers from its memory, and takes a draft only once it is on the disk.
    await app.invoke('renderer->main:keepDraft', { name, text: await retrieve(name) })
  }
  // The kept draft holds the line break as a backslash and an n, so the raw string looks for these
  // two characters. The unsent message comes first and the newer words after it.
  await kept('companion', String.raw`First message\nSecond thought`)
  await kept('companionFiles', 'lake.jpg')
  await app.quit('SIGKILL')
  call.release()

  const reopened = await app.start()
  await goTo(reopened, 'Zuzo')
  await expect(composer(reopened)).toHaveValue('First message\nSecond thought', OPENING)
  await expect(button(reopened, 'Remove lake.jpg')).toBeVisible()
})

test('a message that arrives after a crash is not left in the composer too', async ({
  app,
  page,
  standIns,
}) => {
  await openCompanion(app, standIns)
  await composer(page).fill('I saw')
  // Makes certain that an earlier state of the message is kept as a draft before it is sent. After
  // the crash such a remnant could otherwise return beside the message.
  await expect
    .poll(() => app.invoke('renderer->main:retrieveDraft', 'companion'))
    .toContain('I saw')
  const call = standIns.faults.stall('/conversations/reply')
  await say(page, 'I saw a kite')
  await call.reached
  await app.quit('SIGKILL')
  // The call had already reached the service, so it is completed although its window is gone.
  call.release()

  const reopened = await app.start()
  await goTo(reopened, 'Zuzo')
  await expect(messageList(reopened)).toContainText('I saw a kite', OPENING)
  await expect(composer(reopened)).toHaveValue('')
})

test('a refused message keeps its draft and leaves no upload', async ({ app, page, standIns }) => {
  await openCompanion(app, standIns)
  standIns.faults.refuse('/conversations/reply', 'invalid_image')
  await attachPhoto(page)
  await say(page, 'Hello')
  await expect(page.getByText('One of the images could not be read.')).toBeVisible()
  // The upload precedes the refused call, so it has to be removed again. The composer keeps the
  // words for another try.
  await expect.poll(() => standIns.storage.objects.size).toBe(0)
  await expect(composer(page)).toHaveValue('Hello')

  standIns.conversations.usage.limit = 0
  await button(page, 'Send message').click()
  await expect(messageList(page)).toContainText('Today’s AI allowance is used up.')
  await expect(composer(page)).toHaveValue('Hello')

  // One character more than the maximum. It is inserted in one step over the selected "Hello", and
  // must stay whole so that the writer can shorten it.
  const tooLong = 'x'.repeat(4001)
  await composer(page).selectText()
  await page.keyboard.insertText(tooLong)
  await expect(page.getByText('Maximum 4000 characters.')).toBeVisible()
  await expect(composer(page)).toHaveValue(tooLong)
})

test('what is typed outlasts the page, every reset, a crash and the network', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  await composer(page).fill('A long thought')
  conversation.reset()
  await expect(page.locator('.snackbarView.visible')).toContainText('reset')
  await expect(composer(page)).toHaveValue('A long thought')
  await button(page, 'Customize Zuzo').click()
  await page.getByRole('dialog').getByText('Mirel').click()
  // The choice has to reach the service before the dialog is closed. Version 3 also shows that it
  // opened another session after the reset above.
  await expect.poll(() => conversation.metadata.sessionVersion).toBe(3)
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await expect(messageList(page)).toContainText('I’m Mirel')
  await expect(composer(page)).toHaveValue('A long thought')

  const resetting = standIns.faults.stall('/conversations/reset')
  await button(page, 'Chat options').click()
  await page.getByRole('menuitem', { name: 'Reset conversation' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Reset' }).press('Enter')
  // Typed while the reset hangs, the words must go to the composer, but the Enter must neither
  // send them nor leave a line break. With the "!" that follows, the text reads "A long thought,
  // and on!".
  await page.keyboard.type(', and on\n')
  resetting.release()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await page.keyboard.type('!')
  await expect(composer(page)).toHaveValue('A long thought, and on!')
  await composer(page).fill('A long thought')

  await attachPhoto(page)
  await goTo(page, 'Timeline')
  // Waiting for the composer to go makes certain that the page was really left, so the text seen
  // afterwards has been restored.
  await expect(composer(page)).toHaveCount(0)
  await goTo(page, 'Zuzo')
  await expect(composer(page)).toHaveValue('A long thought', OPENING)
  await page.keyboard.type(' of mine')
  await expect(composer(page)).toHaveValue('A long thought of mine')
  await button(page, 'Remove lake.jpg').click()

  await composer(page).fill('A longer ')
  const inputMethod = await page.context().newCDPSession(page)
  // Imitates an input method whose word is not yet confirmed. The cursor at 7 stands behind the
  // seven letters of "thought". Even such a word must be in the draft when the app is killed.
  const unconfirmed = { text: 'thought', selectionStart: 7, selectionEnd: 7 }
  await inputMethod.send('Input.imeSetComposition', unconfirmed)
  await delay(1000)
  await app.quit('SIGKILL')
  const reopened = await app.start()
  // Holding this call keeps the page opening while "And on" is typed. The kept draft must then be
  // put before the new words and not replace them.
  const opening = standIns.faults.stall('/preferences/zuzo/get')
  await goTo(reopened, 'Zuzo')
  await composer(reopened).pressSequentially('And on')
  opening.release()
  await expect(composer(reopened)).toHaveValue(/^A longer thought\s*And on$/, OPENING)

  await composer(reopened).focus()
  standIns.faults.fail('/cloud/list', { times: 3 })
  // The focus stays in the composer while the network goes and returns, so the page may not be
  // taken away. " and" is typed offline and " off" after the return, which gives "And on and off".
  for (const [offline, notice, word] of [
    [true, 'No internet', ' and'],
    [false, 'Restored connection', ' off'],
  ] as const) {
    await reopened.context().setOffline(offline)
    await expect(reopened.getByText(notice)).toBeVisible()
    await reopened.keyboard.type(word)
  }
  await expect(composer(reopened)).toHaveValue(/And on and off$/)

  // As the lock does: the next words are meant for the composer.
  await reopened.reload()
  await expect(composer(reopened)).toBeFocused(OPENING)
})

test('nothing of a hanging call reaches the drive that was switched to', async ({
  page,
  standIns,
}) => {
  const { conversations, faults, sync, users } = standIns
  const user = users.add()
  const [home, work] = ['Home', 'Work'].map((name) => {
    const conversation = conversations.add(user, sync.addDrive(user, name).id)
    // Each greeting names its drive, so the list itself tells which conversation is shown.
    conversation.answer(`Welcome to ${name}`)
    return conversation
  })
  await signIn(page, user)
  await goTo(page, 'Zuzo')
  await expect(messageList(page)).toContainText('Welcome to Home', OPENING)

  const call = faults.stall('/conversations/reply')
  await say(page, 'Only for home')
  // The drive is switched only when the message is on its way, so the call belongs to the drive
  // that has been left.
  await call.reached
  await button(page, 'Home').click()
  await page.locator('.v-menu').getByText('Work').click()
  await expect(messageList(page)).toContainText('Welcome to Work')
  await expect(composer(page)).toHaveValue('')
  await composer(page).fill('Only for work')

  call.release()
  // The message must still arrive at home, where it was meant to go. The answer given there then
  // puts the open conversation to the test.
  await expect.poll(() => home!.activeMessageId).toBeTruthy()
  home!.answer('An answer for home')
  await button(page, 'Send message').click()
  await expect(messageList(page)).toContainText('Only for work')
  await expect(messageList(page)).not.toContainText(/home/i)
  expect(
    conversations.database.listenedPaths.map((path) => path.startsWith(work!.livePath)),
  ).toEqual([true, true, true])
})

test('a reaction is answered, and reporting the answer resets the conversation', async ({
  app,
  page,
  standIns,
}) => {
  const { conversation } = await openCompanion(app, standIns)
  await button(page, 'React to Zuzo').click()
  // The arrow keys move through the reactions, down to the first and right to its neighbour, so
  // one can be chosen without the mouse.
  await page.keyboard.press('ArrowDown')
  await expect(button(page, 'Hug')).toBeFocused()
  await page.keyboard.press('ArrowRight')
  await expect(button(page, 'Pat')).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(messageList(page).locator('img[src$="pat.png"]')).toBeVisible()
  conversation.answer('Too tight!')

  await button(page, 'Chat options').click()
  await expect(page.getByText('49,900 tokens left today')).toBeVisible()
  // A second Enter would press the question's first button.
  await enterThrice(page.getByRole('menuitem', { name: 'Report inappropriate reply' }), () =>
    expect(page.getByRole('dialog')).toContainText('This clears the chat'),
  )
  await page.getByRole('dialog').getByRole('button', { name: 'Report' }).click()
  await expect(messageList(page)).not.toContainText('Too tight!')
  // The report has to carry the words of the answer, because the conversation is cleared at the
  // same time.
  expect(standIns.server.received('/conversations/report')[0]?.json().reply).toBe('Too tight!')

  await button(page, 'Suggest a journal topic').click()
  await expect(button(page, 'Send message')).toBeEnabled()
  await page.keyboard.press('Enter')
  await expect(messageList(page)).toContainText('Suggest a journal topic')
})
