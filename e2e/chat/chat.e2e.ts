import { samplePicture } from '@host/media/testing/samples'
import type { Locator, Page } from '@playwright/test'
import { syncAll } from '../accounts/accountScreens'
import { signIn, signInWithDrive } from '../accounts/signedIn'
import { composer, messageList, openCompanion, OPENING, say } from '../companion/companionPage'
import { storedRows } from '../editor/storedRows'
import { ORIGIN } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { enterThrice, walkTo } from '../harness/keys'
import { expect, test } from '../standins'

/**
 * Put into an answer, this would send the page elsewhere, change the base of its links and offer a
 * local file, if the markup were taken over as it is.
 */
const HOSTILE =
  '<meta http-equiv="refresh" content="0;url=/calendar"><base href="//x">[a file](file:///etc)'

async function ask(page: Page, question: string): Promise<void> {
  const field = page.getByPlaceholder('Ask me a question')
  await field.fill(question)
  await field.press('Enter')
}

test('the terms, an answer, its cited entry and a report', async ({ app, page, standIns }) => {
  const log = page.getByRole('log')
  await page.getByRole('link', { name: 'Zedazev AI' }).click()
  // Asked while signed out, the question gets a request to sign in as its answer, and signing in
  // removes that again.
  await ask(page, 'Anyone there?')
  await expect(log).toContainText('Please sign in to continue.')

  const { drive } = await signInWithDrive(app, standIns)
  await expect(log).not.toContainText('Please sign in')
  // No sync brings the entry: the chat has to fetch it.
  standIns.faults.fail('/entries/changes', { times: Infinity })
  // Added after the sign-in and with syncing made to fail, so the entry is known to the service
  // alone.
  const { id } = drive.add({ text: 'We swam across the lake.' })
  // The first answer cites one entry twice and one that does not exist. The click on the entry
  // below works just if a single button matches, so the duplicate must have been dropped, while
  // the unknown id leads to the message about missing content.
  standIns.chat.answers.push(
    { answer: `You **swam**. ${HOSTILE}`, citedEntryIds: [id, id, 'unknown'] },
    { answer: 'In March.', citedEntryIds: [id] },
  )
  await ask(page, 'What did I <b>do</b>?')
  await page.getByRole('button', { name: 'I have read & understood' }).click()
  await expect(log.locator('strong')).toHaveText('swam')
  // Covers both directions: the `<b>` of the question has to stay text, and so do the tags and the
  // file link of the answer. The `strong` comes from the Markdown.
  await expect(log.locator('b, meta, base, a[href]')).toHaveCount(0)
  await expect(log).toContainText('Related journal content could not be loaded.')
  await log.getByRole('button', { name: /We swam across/ }).click()
  const viewer = page.getByRole('article')
  await expect(viewer.frameLocator('#preview').locator('body')).toContainText('across the lake')
  await expect(page.getByPlaceholder('Ask me a question')).toBeFocused()
  // Exactly one row: the cited entry was stored when the chat fetched it, and nothing else came
  // along.
  expect(await storedRows(page, 'entriesV2')).toMatchObject([{ externalId: id }])
  expect(await accessibilityFaults(page)).toEqual([])

  await ask(page, 'When?')
  await expect(log).toContainText('In March.')
  await expect(log.getByText('the mentioned entries')).toHaveCount(1)
  await page.getByRole('button', { name: 'Report Inappropriate Reply' }).click()
  await expect(log).not.toContainText('In March.')
  await expect(viewer).toBeHidden()
  // The report holds both questions of the conversation in their order, with the markup as it was
  // typed.
  expect(standIns.chat.reports).toEqual(['[What did I <b>do</b>?][When?]'])
})

test('of more than a hundred cited entries, a hundred are shown at a time', async ({
  app,
  page,
  standIns,
}) => {
  const { drive } = await signInWithDrive(app, standIns)
  // Agreed beforehand for this drive, so that no terms stand between the question and its answer.
  standIns.chat.agreed.add(drive.id)
  const citedEntryIds = Array.from({ length: 120 }, (_, index) => `unknown-${index}`)
  standIns.chat.answers.push({ answer: 'Often.', citedEntryIds })
  await page.getByRole('link', { name: 'Zedazev AI' }).click()
  await ask(page, 'How often?')
  const missing = page.getByRole('log').getByText('Related journal content could not be loaded.')
  // Each unknown id yields one message, which makes the messages a count of the citations shown: 5
  // at first, then filled up to 100, then the remaining 20.
  await expect(missing).toHaveCount(5)
  for (const count of [100, 120]) {
    await page.getByRole('button', { name: 'Load more' }).click()
    await expect(missing).toHaveCount(count)
  }
})

test('a message can be begun while its page still loads', async ({ app, page, standIns }) => {
  await openCompanion(app, standIns)
  const question = page.getByPlaceholder('Ask me a question')
  for (const [from, name, field] of [
    ['Timeline', 'Zedazev AI', question],
    ['Zedazev AI', 'Zuzo', composer(page)],
  ] as const) {
    // Drops the route of the previous round, whose promise is long resolved. Loading the page
    // afresh then makes the browser ask for the script again.
    await page.unrouteAll()
    await page.goto(ORIGIN)
    await page.getByRole('link', { name: from }).click()
    // The chat page has to be complete before the route is set, since the pattern below matches
    // its script too.
    if (from !== 'Timeline') await expect(question).toBeVisible(OPENING)
    let release = () => {}
    // The function given to a promise runs at once, so `release` is the real one before anything
    // can call it.
    const released = new Promise<void>((resolve) => (release = resolve))
    await page.route(/Z(?:edazevChat|uzo)Page.*\.js/, (route) =>
      released.then(() => route.continue()),
    )
    await page.getByRole('link', { name }).click()
    // The page's script is still held back, so there is no field yet. These words have to be kept
    // and handed to it when it appears.
    await page.keyboard.type('Good evening')
    release()
    await expect(field).toBeFocused(OPENING)
    await page.keyboard.type(', dear')
    await expect(field).toHaveValue('Good evening, dear')
  }
})

test('the next question is written while the answer comes, and no Enter leaves the page', async ({
  app,
  page,
  standIns,
}) => {
  await signInWithDrive(app, standIns)
  await page.getByRole('link', { name: 'Timeline' }).focus()
  await page.getByRole('link', { name: 'Zedazev AI' }).click()
  const { keyboard } = page
  const field = page.getByPlaceholder('Ask me a question')
  const log = page.getByRole('log')
  await expect(field).toBeFocused()
  // Fifty more paragraphs make the second answer taller than the window. It can then be told
  // whether the page shows its beginning.
  standIns.chat.answers.push(
    { answer: 'In March.', citedEntryIds: [] },
    { answer: `In June.${'\n\nIt rained.'.repeat(50)}`, citedEntryIds: [] },
  )
  await keyboard.type('When?\n')
  await page.getByRole('button', { name: 'I have read & understood' }).click()
  await expect(log).toContainText('In March.')
  await expect(field).toBeFocused()
  await log.getByRole('button', { name: 'Learn more' }).click()
  await expect(field).toBeFocused()
  const slow = standIns.faults.stall('/gpt/ask')
  // Each `\n` is a press of Enter. The first sends `And then?`, while the two after `Why?` come
  // during the wait and must neither send nor lose it.
  await keyboard.type('And then?\nWhy?\n\n')
  slow.release()
  // The beginning of the long answer is in view, so the page has not run on to its end.
  await expect(log.getByText('In June.')).toBeInViewport()
  await expect(field).toHaveValue('Why?')
  await expect(field).toBeFocused()

  await page.getByRole('button', { name: 'Send message' }).press('Enter')
  await expect(log).toContainText('You asked: Why?')
  const stalled = standIns.faults.stall('/gpt/ask')
  // No click precedes this: after the button was used, the focus must be back in the field. The
  // second sentence is not sent and stays as a draft through all that follows.
  await keyboard.type('The last one\nThe next one')
  stalled.release()
  const last = log.getByText('You asked: The last one')
  await expect(last).toBeVisible()

  // Passing the search field changes nothing.
  const search = page.getByRole('textbox', { name: 'Search' })
  await walkTo(search)
  await keyboard.press('Tab')
  await expect(search).not.toBeFocused()
  await keyboard.press('Shift+Tab')
  await keyboard.press('Shift+Tab')
  await expect(search).not.toBeFocused()
  await expect(field).toHaveValue('The next one')

  // Coming back leads to the end, however late the scroll bars are added.
  await page.evaluate(() => {
    // Set on the running page and kept by the moves below, because those links change the view
    // without loading a new document. `Number` is there for the declared return type.
    window.requestIdleCallback = (callback) => Number(setTimeout(callback, 250))
  })
  await page.getByRole('link', { name: 'Timeline' }).click()
  await page.getByRole('link', { name: 'Zedazev AI' }).click()
  await expect(last).toBeInViewport()
  await page.getByRole('button', { name: 'Reset Session' }).click()
  await expect(log).not.toContainText('The last one')
  await expect(field).toHaveValue('The next one')
  await expect(field).toBeFocused()
})

test('words typed after a click beside the message are part of it', async ({
  app,
  page,
  standIns,
}) => {
  // Builds one sentence out of pieces typed after clicks elsewhere: `On `, `we ` and `go`. Each
  // piece must land at the end of the field, not be lost to what was clicked.
  const write = async (field: Locator) => {
    await field.fill('On ')
    await page.getByRole('log').locator('p').first().click()
    await page.keyboard.type('we ')
    await page.getByRole('navigation').click({ position: { x: 60, y: 700 } })
    await page.keyboard.type('go')
    await expect(field).toHaveValue('On we go')
    // Tab chooses the whole of a field.
    await field.press('Shift+Tab')
    await page.keyboard.press('Tab')
    // The whole text is selected at this point. The click beside it has to undo that, or `!` would
    // replace the sentence instead of ending it.
    await page.getByRole('log').locator('p').first().click()
    await page.keyboard.type('!')
    await expect(field).toHaveValue('On we go!')
  }
  await openCompanion(app, standIns)
  await write(composer(page))
  await page.getByRole('button', { name: 'Close chat' }).click()
  await page.keyboard.type('!')
  await expect(composer(page)).toHaveCount(1)
  // The second `!` was typed after the chat was closed. There is still one composer, and it holds
  // the draft with both marks.
  await expect(composer(page)).toHaveValue('On we go!!')
  await page.getByRole('link', { name: 'Timeline' }).click()
  await page.getByRole('link', { name: 'Zedazev AI' }).click()
  await write(page.getByPlaceholder('Ask me a question'))
})

test('Enter, pressed again on what closes or opens, sends no half-written question', async ({
  page,
}) => {
  const link = (name: string) => page.getByRole('link', { name })
  const field = page.getByPlaceholder('Ask me a question')
  const answer = page.getByText('Please sign in to continue.')
  await link('Zedazev AI').click()
  await field.click()
  await page.keyboard.type('Half')
  await page.getByRole('navigation').getByText('Settings', { exact: true }).click()
  const settings = page.getByRole('dialog', { name: 'Settings' })
  // The first Enter closes the settings and gives the focus back to the field. Those that follow
  // arrive there and must not send `Half`.
  await enterThrice(settings.getByRole('button', { name: 'Close' }))
  await expect(field).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(answer).toHaveCount(0)

  await link('Timeline').click()
  await enterThrice(link('Zedazev AI'))
  await expect(field).toHaveValue('Half')
  await expect(answer).toHaveCount(0)
  // A click shows that the user means the field, and from then on Enter sends again.
  await field.click()
  await page.keyboard.press('Enter')
  await expect(answer).toBeVisible()
})

test('a full conversation is cleared by Reset Session alone, and the next question stays', async ({
  page,
}) => {
  await page.getByRole('link', { name: 'Zedazev AI' }).click()
  const field = page.getByPlaceholder('Ask me a question')
  const answers = page.getByText('Please sign in to continue.')
  const reset = page.getByRole('button', { name: 'Reset Session' })
  await expect(field).toBeFocused()
  // While signed out the question stays in the field, so nine presses of Enter ask it nine times.
  await page.keyboard.type(`Why?${'\n'.repeat(9)}`)
  await expect(answers).toHaveCount(9)
  // The conversation is full. Enter in the field adds nothing, and neither does Enter on the
  // button that Tab leads to.
  for (const key of ['Enter', 'Tab', 'Enter']) await page.keyboard.press(key)
  await expect(page.getByRole('button', { name: 'Send message' })).toBeFocused()
  await expect(answers).toHaveCount(9)

  // The button disappears with the conversation, so the further presses go elsewhere. They must
  // not send the question that is kept.
  await enterThrice(reset)
  await expect(reset).toHaveCount(0)
  await expect(answers).toHaveCount(0)
  await expect(field).toHaveValue('Why?')
})

test('the companion offers to create a sync drive, and keeps the name after a failure', async ({
  page,
  standIns,
}) => {
  const user = standIns.users.add()
  standIns.functions.linkGoogleDrive(user)
  await signIn(page, user)
  await page.goto(`${ORIGIN}/zuzo`)
  await page.getByRole('button', { name: /^Add .*Sync/ }).click()
  const dialog = page.getByRole('dialog', { name: 'Create a Rideva Sync Drive' })
  const create = dialog.getByRole('button', { name: 'Create' })
  await dialog.getByRole('textbox').fill('  ')
  await expect(create).toBeDisabled()

  standIns.faults.fail('/accounts/create')
  await dialog.getByRole('textbox').fill(' Evenings ')
  await create.click()
  await expect(page.getByText("There's a problem linking cloud account.")).toBeVisible()
  // Clicked again without filling in the name, which the dialog must have kept. The blanks around
  // `Evenings` are gone in the drive that results.
  await create.click()
  await expect(dialog).toBeHidden()
  await expect(page.getByRole('button', { name: 'Evenings', exact: true })).toBeVisible()
  expect(standIns.sync.drivesOf(user)).toMatchObject([{ displayName: 'Evenings' }])
})

test('what a reply refers to is shown from the service, and opens once it is synced', async ({
  app,
  page,
  standIns,
}) => {
  const { drive, conversation } = await openCompanion(app, standIns)
  await say(page, 'Show me the lake')
  await expect.poll(() => conversation.activeMessageId).toBeDefined()
  await syncAll(page)
  const entryIds = [1, 2, 3, 4, 5, 6].map((day) => drive.add({ text: `Swim ${day}` }).id)
  const file = drive.addFile(entryIds[0] ?? '', await samplePicture(64, 64).jpeg().toBuffer(), {
    alias: 'lake.jpg',
    ext: '.jpg',
    mimeType: 'image/jpeg',
    position: '0',
    fileMetadataDate: '2024-03-01T12:00:00.000Z',
  })
  // Of the two media the unknown one gets no button, as the checks on `picture` need a single
  // match.
  conversation.answer('Here it is.', { entryIds, mediaIds: [file.id, 'unknown'] })

  const list = messageList(page)
  const picture = list.getByRole('button', { name: 'Open related media' })
  await expect(list.getByText(/Swim \d/)).toHaveCount(5)
  await list.getByRole('button', { name: 'Load more' }).click()
  await expect(list.getByText(/Swim \d/)).toHaveCount(6)
  // The picture can be shown but not opened while its entry is missing here. The empty table
  // confirms that showing the six entries stored none of them.
  await expect(picture).toBeDisabled()
  expect(await storedRows(page, 'entriesV2')).toEqual([])

  await syncAll(page)
  await picture.click()
  await expect(page.frameLocator('#preview').locator('body')).toContainText('Swim 1')
})
