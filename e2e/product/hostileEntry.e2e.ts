/*
 * Drives the app in a browser through journal entries that carry script, markup out of place,
 * extreme length or hundreds of parts, and expects it to stay usable. The first two tests bring
 * the same pair of entries in, by import or by sync, and call a check from watchUnguarded after
 * the steps that draw them; both end in showEverywhere, which visits the remaining screens. The
 * later tests seed, import or sync oversized data and count what is drawn before and after a
 * "+100" button. The last one makes a single entry fail while it is drawn.
 */
import { join } from 'node:path'
import { contentsOf, zipOf } from '@host/files/testing/zips'
import { samplePicture } from '@host/media/testing/samples'
import { syncAll } from '../accounts/accountScreens'
import { signIn } from '../accounts/signedIn'
import { goTo, messageList, openCompanion, say } from '../companion/companionPage'
import { chooseImport, openItem } from '../data/dataTab'
import { editEntry } from '../editor/entryEditor'
import { ORIGIN, type App } from '../harness'
import { closeDialog, openDataTab, openDialog } from '../linked/journalMenu'
import { expect, test } from '../standins'
import { seedEntries } from '../views/seed'
import { chooseAction, item, items, viewerText } from '../views/viewsPage'
import {
  ENDLESS_ENTRIES,
  ENDLESS_USER,
  HOSTILE_DETAILS,
  HOSTILE_HTML,
  HOSTILE_MARKDOWN,
  hostileLine,
  hostileNotes,
  watchUnguarded,
} from './hostileEntry'

/**
 * The function that watchUnguarded resolves to: it takes the name of a screen, which appears in
 * the message when an expectation fails.
 */
type Check = Awaited<ReturnType<typeof watchUnguarded>>

const photo = () => samplePicture(64, 64).jpeg().toBuffer()

/**
 * Gives the HTML entry first and the Markdown one second, and callers rely on that order. Their
 * visible words differ, Trap in the first and Snare in the second, so either can be found by its
 * word. The constant tuple lets both be destructured without an undefined case.
 */
function hostileEntries(date: Date) {
  const shared = { ...HOSTILE_DETAILS, dateOfJournal: date.toISOString(), timezone: 'UTC' }
  return [
    { ...shared, type: 'html', text: HOSTILE_HTML },
    { ...shared, type: 'markdown', text: HOSTILE_MARKDOWN },
  ] as const
}

/**
 * Needs both entries to be in the app already, with a picture attached to at least one of them,
 * because the calendar and media screens are recognised by their images.
 */
async function showEverywhere(app: App, date: Date, check: Check): Promise<void> {
  const { page } = app
  await page.goto(ORIGIN)
  await expect(page.getByRole('navigation')).toContainText(hostileLine('tag'))
  for (const word of ['Trap', 'Snare']) {
    await item(page, word).click()
    await expect(viewerText(page)).toContainText(word)
    await check(`viewer of ${word}`)
    const editor = await editEntry(app, word)
    await expect(editor.text).toContainText(word)
    // The tag menu draws the tag names as well, so it is opened before the check and closed with
    // Escape before the editor is left.
    await editor.button(/^Tags/).click()
    await check(`editor of ${word}`)
    await page.keyboard.press('Escape')
    await editor.done()
  }

  const entries = items(page)
  // The entries are dated in UTC and toISOString is UTC too, so the path names their own day:
  // 2024-05-17 gives that day, and its first seven characters give the month 2024-05.
  const day = date.toISOString().slice(0, 10)
  // Each path is paired with content that shows its screen has been drawn. Locators are resolved
  // when used, so they can be made here before the page has moved. The entries lie at 46.28,
  // 13.86, which falls within 40 to 50 and 10 to 20 of the atlas path.
  const lists = {
    [`/calendar?month=${day.slice(0, 7)}`]: page.locator('.calendarDay img'),
    [`/calendar/${day}`]: entries,
    '/media': page.locator('.mediaTile img'),
    '/atlas': page.locator('.pin'),
    '/atlas/40,10,50,20': entries,
    '/search': page.getByRole('main').getByText(hostileLine('tag')),
    '/search/results?query=planted': entries,
  }
  for (const [path, content] of Object.entries(lists)) {
    await page.goto(ORIGIN + path)
    // Without this wait the check could look at a screen that is still empty and pass.
    await expect(content.first(), path).toBeVisible()
    await check(path)
  }
}

test('an imported hostile entry runs nothing, shown, edited or exported', async ({ app, page }) => {
  test.slow()
  // Comes before anything hostile is loaded, since it reloads the page. Breaches are gathered from
  // here on, so one that happens between two checks still fails the later one.
  const check = await watchUnguarded(page)
  const date = new Date()
  const [html, markdown] = hostileEntries(date)
  const archive = await zipOf({
    'a/a.json': JSON.stringify({ schemaVersion: 2, ...html }),
    [`a/${hostileLine('photo')}.jpg`]: await photo(),
    'b/b.json': JSON.stringify({ schemaVersion: 2, ...markdown }),
  })
  const { dialog, confirm } = await chooseImport(app, `${hostileLine('journal')}.zip`, archive)
  // The dialog is open but nothing is confirmed yet, so this covers what it draws from the name of
  // the chosen archive.
  await check('import')
  await confirm.click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })
  await check('after the import')

  // The note is titled Lure and its body says More in place of Trap, so Trap still points to one
  // entry after this second import.
  const notes = await chooseImport(app, 'notes.enex', hostileNotes(date))
  await notes.confirm.click()
  await expect(notes.dialog).toBeHidden({ timeout: 60_000 })
  await check('after the import of notes')

  // The exporting frame lasts only until it has printed: keep what it holds at that moment.
  await page.addInitScript(() => {
    // Init scripts also run in frames attached later, so the exporting frame gets this print in
    // place of the native one and leaves its markup on the parent window, where it is read below.
    window.print = () => Object.assign(window.parent, { printed: document.body.innerHTML })
  })
  const wordFile = join(app.files, 'journal.docx')
  await app.answerDialog(wordFile)
  for (const name of ['Export to PDF', 'Export to DOCX']) {
    const exporting = await openItem(page, name)
    await check(name)
    await exporting.getByRole('button', { name: 'Next' }).click()
    await expect(exporting).toBeHidden({ timeout: 60_000 })
    await check(`after ${name}`)
  }
  const printed: string = await page.evaluate(() => Reflect.get(window, 'printed'))
  // The words are looked for first: an empty document would satisfy the negative expectations that
  // follow.
  expect(printed).toMatch(/Trap/)
  expect(printed).toMatch(/Lure/)
  expect(printed).not.toMatch(/<(?:script|object|meta)/)
  // Within a tag: as words of the entry they are harmless.
  expect(printed).not.toMatch(/<[^>]*(?:class="planted"| on[a-z]+="|="javascript:)/)
  // A DOCX file is a ZIP archive that keeps the targets of external links in a relationships part,
  // apart from the text, so both parts are examined.
  const parts = await contentsOf(wordFile)
  expect(parts['word/document.xml']).toContain('Snare')
  expect(parts['word/_rels/document.xml.rels']).not.toContain('javascript:')

  const zipFile = join(app.files, 'exported.zip')
  await app.answerDialog(zipFile)
  const zipping = await openItem(page, 'Export to ZIP')
  await zipping.getByRole('button', { name: 'Next' }).click()
  await expect(zipping).toBeHidden({ timeout: 60_000 })
  await check('after the ZIP export')
  // Three entries and two files, none of which keeps a name that it came with.
  expect(Object.keys(await contentsOf(zipFile))).toEqual(
    Array(5).fill(expect.stringMatching(/^[\w-]+\.(?:json|jpg|svg)$/)),
  )

  await showEverywhere(app, date, check)
})

test('a synced hostile entry runs nothing, shown, edited or cited in a chat', async ({
  app,
  page,
  standIns,
}) => {
  test.slow()
  const check = await watchUnguarded(page)
  const { drive, conversation } = await openCompanion(app, standIns)
  const date = new Date()
  const entryIds = hostileEntries(date).map((entry) => drive.add(entry).id)
  // The photo belongs to the HTML entry, which was added first. Two ids are always present here,
  // so the empty fallback only satisfies the type.
  const file = drive.addFile(entryIds[0] ?? '', await photo(), {
    alias: `${hostileLine('photo')}.jpg`,
    ext: '.jpg',
    mimeType: 'image/jpeg',
    position: '0',
    fileMetadataDate: date.toISOString(),
  })

  // Not synced yet, so the companion shows the entries as the service gives them.
  await say(page, 'Read it to me')
  await expect.poll(() => conversation.activeMessageId).toBeDefined()
  conversation.answer(`It says:\n\n${HOSTILE_MARKDOWN}`, { entryIds, mediaIds: [file.id] })
  // The answer itself contains Snare and More but not Trap, so this waits for the cited HTML entry
  // to be drawn.
  await expect(messageList(page)).toContainText('Trap')
  await check('companion')

  await syncAll(page)
  await goTo(page, 'Timeline')
  await page.getByRole('link', { name: 'Zedazev AI' }).click()
  // Consent and the answer are both in place before the question is sent.
  standIns.chat.agreed.add(drive.id)
  standIns.chat.answers.push({ answer: HOSTILE_MARKDOWN, citedEntryIds: entryIds })
  await page.getByPlaceholder('Ask me a question').fill('What does it say?')
  await page.keyboard.press('Enter')
  await messageList(page).getByRole('button', { name: /Trap/ }).click()
  await expect(viewerText(page)).toContainText('Trap')
  await check('chat')

  await showEverywhere(app, date, check)
})

const endlessEntries = () =>
  Object.entries(ENDLESS_ENTRIES).map(([name, entry], index) => {
    // Places the entries a minute apart, going back from now: the third, at index 2, is two
    // minutes old.
    const dateOfJournal = new Date(Date.now() - index * 60_000).toISOString()
    return [name, { ...entry, dateOfJournal, timezone: 'UTC' }] as const
  })

/** Starts anew with such entries, opens, edits and finds each, and deletes it. */
async function outlastAll(app: App): Promise<void> {
  // The restart gives a new page, and everything below must use that one.
  const page = await app.restart()
  // Only one of the entries contains this word. The search has to come before the loop, which
  // deletes them all.
  await page.goto(`${ORIGIN}/search/results?query=Details`)
  await expect(items(page)).toHaveCount(1)
  await page.goto(ORIGIN)
  for (const name of Object.keys(ENDLESS_ENTRIES)) {
    await item(page, name).click()
    await expect(viewerText(page)).toContainText(name)
    const editor = await editEntry(app, name)
    await expect(editor.text).toContainText(name)
    await editor.done()
    await chooseAction(page, 'Delete')
    await page.getByRole('button', { name: 'Delete Forever' }).click()
    // Waits until the entry is gone before the next one is opened.
    await expect(item(page, name)).toHaveCount(0)
  }
  await expect(items(page)).toHaveCount(0)
}

test('imported entries without end can be read, edited, found and deleted', async ({ app }) => {
  test.slow()
  const files = endlessEntries().map(([name, entry]) => [
    `${name}/${name}.json`,
    JSON.stringify({ schemaVersion: 2, ...entry }),
  ])
  const archive = await zipOf(Object.fromEntries(files))
  const { dialog, confirm } = await chooseImport(app, 'endless.zip', archive)
  await confirm.click()
  await expect(dialog).toBeHidden({ timeout: 60_000 })
  await outlastAll(app)
})

test('members, jobs and programs with names and pictures without end are shown', async ({
  page,
  standIns,
}) => {
  test.slow()
  // The name repeats four characters 150,000 times, 600,000 in all. The first nine, two repeats
  // and one letter more, are enough to find it even where the rest is cut off.
  const { displayName: title, photoURL: image } = ENDLESS_USER
  const user = standIns.users.add(ENDLESS_USER)
  const drive = standIns.sync.addDrive(user)
  // A second account with the same name and picture, so the owner is not the only member.
  drive.members.push(standIns.users.add(ENDLESS_USER).uid)
  const job = { id: 'export1', title, status: 'done', createdAt: new Date().toISOString() }
  standIns.jobs.all.push({ kind: 'export', drive, job })
  await openDataTab(page, user)
  for (const name of ['Shared Journal', 'Export to Document']) {
    const dialog = await openDialog(page, name)
    await expect(dialog.getByText(title.slice(0, 9)).first()).toBeVisible()
    await closeDialog(dialog)
  }

  // Keeps the served programme and replaces just its description and image, so the rest of the
  // page, such as the Enroll button, still has its data.
  standIns.faults.answerOddly('/quiet-mornings.json', async (served) => {
    return { ...((await served()) as object), description: title, image }
  })
  await page.goto(`${ORIGIN}/coach/programs/quiet-mornings`)
  await expect(page.getByRole('button', { name: 'Enroll' })).toBeVisible()
  await expect(page.getByText(title.slice(0, 9)).first()).toBeVisible()
})

test('hundreds of tags are drawn in parts', async ({ app, page }) => {
  const tags = Array.from({ length: 600 }, (_, index) => `tag ${index}`)
  await seedEntries(page, [{ date: Date.now(), text: '<p>Tagged</p>', tags }])
  await page.goto(ORIGIN)
  await item(page, 'Tagged').click()
  // Both places list the tags and each has its own button: 500 of the 600 are drawn at first, and
  // "+100" stands for the remainder.
  for (const place of [page.getByRole('navigation'), page.getByRole('article')]) {
    const drawn = place.getByRole('button', { name: /^tag \d/ })
    await expect(drawn).toHaveCount(500)
    await place.getByRole('button', { name: '+100' }).click()
    await expect(drawn).toHaveCount(600)
  }
  const editor = await editEntry(app, 'Tagged')
  await editor.button(/^Tags/).click()
  const menu = page.locator('.v-menu')
  const chosen = menu.getByRole('button', { name: /tag \d/ })
  await expect(chosen).toHaveCount(500)
  await menu.getByRole('button', { name: '+100' }).click()
  await expect(chosen).toHaveCount(600)

  await page.goto(ORIGIN)
  const exporting = await openItem(page, 'Export to ZIP')
  const offered = exporting.getByRole('checkbox', { name: /^tag \d/ })
  await expect(offered).toHaveCount(500)
  await exporting.getByRole('button', { name: '+100' }).click()
  await expect(offered).toHaveCount(600)
})

test('hundreds of recordings are drawn in parts', async ({ app, page, standIns }) => {
  test.slow()
  const user = standIns.users.add()
  const drive = standIns.sync.addDrive(user)
  const { id, dateOfJournal: fileMetadataDate } = drive.add({ text: '<p>Concert</p>' })
  const sound = { ext: '.mp3', mimeType: 'audio/mpeg', fileMetadataDate }
  for (let at = 0; at < 600; at++) {
    drive.addFile(id, Buffer.from('sound'), { ...sound, alias: `${at}.mp3`, position: String(at) })
  }
  await signIn(page, user)
  await syncAll(page)
  await item(page, 'Concert').click()
  const article = page.getByRole('article')
  // The label ends with the total, so a match also shows that all 600 are counted while only 500
  // are drawn.
  const shown = article.getByRole('button', { name: / \/ 600$/ })
  await expect(shown).toHaveCount(500)
  await article.getByRole('button', { name: '+100' }).click()
  await expect(shown).toHaveCount(600)

  const editor = await editEntry(app, 'Concert')
  const kept = page.getByRole('list', { name: 'Media' }).getByRole('listitem')
  // 500 recordings and one further list item, which is gone once the remainder is drawn and the
  // count is exactly 600.
  await expect(kept).toHaveCount(501)
  await editor.button('+100').click()
  await expect(kept).toHaveCount(600)
})

test('an entry that cannot be drawn says so, harms no other, and can be deleted', async ({
  page,
}) => {
  await seedEntries(page, [
    { date: Date.now(), text: '<p>Sound</p>' },
    { date: Date.now(), text: '<p>Broken</p>' },
  ])
  // Takes effect at the next navigation, after seeding is done. Only a string equal to "Broken"
  // throws; others reach the original method. The test depends on drawing calling startsWith on
  // that text, or else nothing would fail.
  await page.addInitScript(() => {
    const { startsWith } = String.prototype
    String.prototype.startsWith = function (...search) {
      if (String(this) === 'Broken') throw new Error('It cannot be drawn')
      return startsWith.apply(this, search)
    }
  })
  await page.goto(`${ORIGIN}/calendar`)
  // A count of zero is met at once on a page that has not loaded, so a drawn day is awaited before
  // the error dialog is ruled out.
  await expect(page.locator('.calendarDay').first()).toBeVisible()
  await expect(page.getByRole('dialog', { name: 'Oh Snap!' })).toHaveCount(0)
  await page.goto(ORIGIN)
  // The entry has to be found by the replacement message, since its own text is not drawn.
  const broken = item(page, 'This entry cannot be shown.')
  await expect(item(page, 'Sound')).toBeVisible()
  await broken.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('button', { name: 'Delete Forever' }).click()
  await expect(items(page)).toHaveCount(1)
})
