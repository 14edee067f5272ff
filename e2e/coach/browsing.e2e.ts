import { EntryEditor, startEntry } from '../editor/entryEditor'
import { ORIGIN } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { expect, test } from '../standins'

test('a listing loads what comes into view, and keeps it while away or offline', async ({
  page,
  standIns,
}) => {
  // Counts how often a file was asked for, which shows both that a section loads late and that it
  // is not loaded twice.
  const requests = (file: string) => standIns.server.received(file).length
  await page.goto(`${ORIGIN}/coach/programs/no-such-program`)
  // An unknown program leads back to the list of programs.
  await expect(page).toHaveURL(/\/coach\/programs\/$/)
  await expect(page.getByRole('button', { name: /Walk and Write/ })).toBeVisible()
  expect(await accessibilityFaults(page)).toEqual([])
  expect(requests('/others.json')).toBe(0)

  const lastSection = page.locator('section', { hasText: 'Other People' })
  await lastSection.scrollIntoViewIfNeeded()
  await lastSection.getByRole('button', { name: /Small Thanks/ }).click()
  await expect(page.getByRole('button', { name: 'Enroll' })).toBeVisible()
  await page.goBack()
  await expect(lastSection).toBeInViewport()

  await page.context().setOffline(true)
  await expect(page.getByRole('paragraph').getByText('No internet.')).toBeVisible()
  await expect(lastSection).toBeHidden()
  await page.context().setOffline(false)
  await expect(lastSection).toContainText('Small Thanks')
  // One request each, although the user went to a program and back and the connection was lost in
  // between.
  expect([requests('/programs.json'), requests('/others.json')]).toEqual([1, 1])
})

test('paging to the end of a row by keyboard leaves the focus in that row', async ({ page }) => {
  // On a slow computer, what waits for a quiet moment comes only then.
  await page.addInitScript(() => {
    // Tasks are collected here until the test calls `rest()`, which passes them to the browser's
    // own function. That one is bound to `window`, since it throws when called on anything else.
    // `push` returns the new length, which serves as the handle.
    const waiting: IdleRequestCallback[] = []
    const rest = window.requestIdleCallback.bind(window)
    window.requestIdleCallback = (task) => waiting.push(task)
    Object.assign(window, { rest: () => waiting.forEach((task) => rest(task)) })
  })
  await page.goto(`${ORIGIN}/coach`)
  // Exactly: a card tells of "the next" week.
  const next = page.getByRole('button', { name: 'Next', exact: true })
  await next.focus()
  await page.keyboard.press('Enter')
  // Without the space the selector means the group itself: at the end of the row the focus moves
  // from the `Next` button to the row. The selector after Tab has the space and means something
  // inside it.
  await expect(page.locator('[role=group]:focus')).toHaveCount(1)
  await page.evaluate('rest()')
  await expect(page.locator('main .os-scrollbar').first()).toBeAttached()
  // Attaching the scroll bars late must not throw the row back to its start.
  expect(
    await page
      .locator('.strip')
      .first()
      .evaluate((row) => row.scrollLeft),
  ).toBeGreaterThan(0)
  await page.keyboard.press('Tab')
  await expect(page.locator('[role=group] :focus')).toHaveCount(1)
})

test('a catalogue that could not be reached is there on the next visit, or soon', async ({
  page,
  standIns,
}) => {
  const alert = page.getByRole('main').getByRole('alert')
  // Coming and going by the links keeps the document, so the later visits show whether a failure
  // is remembered wrongly.
  const visit = () => page.getByRole('link', { name: 'Coach' }).click()
  const leave = () => page.getByRole('navigation').getByText('Timeline').click()
  standIns.faults.fail('/homepage.json')
  await visit()
  await expect(alert).toBeVisible()
  await leave()
  await expect(alert).toBeHidden()

  const unanswered = standIns.faults.stall('/homepage.json')
  await page.evaluate(() => {
    // Time limits shrink to a fiftieth, so that 10,000 ms would become 200. The original is taken
    // out before it is replaced, as the new function would call itself otherwise, and it needs
    // `AbortSignal` as its `this`. The reload below restores it.
    const { timeout } = AbortSignal
    AbortSignal.timeout = (ms) => timeout.call(AbortSignal, ms / 50)
  })
  await visit()
  await expect(alert).toBeVisible()
  unanswered.release()
  await leave()
  await visit()
  const coach = page.getByRole('button', { name: 'Tobias Anand' })
  await expect(coach).toBeVisible()

  // The network says that it is back before it can be used.
  standIns.faults.fail('/homepage.json', { times: 2 })
  await page.reload()
  await expect(alert).toBeVisible()
  await page.evaluate(() => ['offline', 'online'].forEach((type) => dispatchEvent(new Event(type))))
  await expect(coach).toBeVisible({ timeout: 20_000 })
})

test('only a confirmed web link leaves the application', async ({ app, page, standIns }) => {
  standIns.coach.articles.push({ type: 'call', title: 'Ring us', link: 'tel:555' })
  const question = page.getByRole('dialog', { name: 'Disclaimer' })
  await page.goto(`${ORIGIN}/coach`)
  await page.getByRole('button', { name: 'Tobias Anand' }).press('Enter')
  await page.getByRole('link', { name: 'tobias.example' }).click()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Walk and Write' }).click()

  await page.getByText('Ring us').click()
  await page.getByRole('link', { name: 'A notebook by the kettle' }).click()
  await question.getByRole('button', { name: 'OK' }).click()
  // The cancelled link and the `tel:` one were clicked before, so a list with this address alone
  // shows that neither was opened.
  await expect.poll(() => app.openedLinks()).toEqual(['https://reading.example/kettle'])
})

test('a template starts an entry from its page, from the chooser, and without the host', async ({
  app,
  page,
  standIns,
}) => {
  await page.goto(`${ORIGIN}/coach/templates`)
  const slow = standIns.faults.stall('/dream-log.html')
  await page.getByRole('button', { name: /Dream Log/ }).click()
  await page.getByRole('button', { name: 'Use Template' }).click()
  // Going back makes sense once the request is under way, which this waits for.
  await slow.reached
  // Whoever has gone on is not interrupted by the editor.
  await page.goBack()
  // The wait begins before the release, or the response could pass unseen. Its end is awaited so
  // that the template has fully arrived before the test goes on.
  const arrived = page.waitForResponse(/dream-log\.html/)
  slow.release()
  await (await arrived).finished()

  // Nor does whoever writes at once wait for it, or lose a word when it cannot be had.
  await page.getByRole('button', { name: /Dream Log/ }).click()
  const editor = new EntryEditor(app)
  const use = page.getByRole('button', { name: 'Use Template' })
  // The first round gets its template, and the words stand as the answer to its first question.
  // The second loses the page of the template, armed at the end of the first, and keeps `At sea`
  // alone.
  for (const text of [/^Where was I\?At seaWho was there\?/, 'At sea']) {
    await expect(use).toBeVisible()
    const stalled = standIns.faults.stall('/dream-log.json')
    await use.press('Enter')
    // A second Enter while the template is on its way must not add a line or begin another entry.
    await page.keyboard.press('Enter')
    await stalled.reached
    await page.keyboard.type('At sea')
    stalled.release()
    await editor.ready()
    await expect(editor.text).toHaveText(text)
    await editor.done()
    // What came of it until then is no template, and replaces none.
    standIns.faults.loseAnswer('/dream-log.html')
  }

  // The words go along with whoever does not stay for the template.
  const goElsewhere = () => page.goBack()
  const beginAnother = () => page.getByRole('button', { name: 'New Entry' }).click()
  for (const leave of [beginAnother, goElsewhere]) {
    const stalled = standIns.faults.stall('/dream-log.json')
    await use.press('Enter')
    await stalled.reached
    await page.keyboard.type('Ashore')
    await leave()
    // The editor is ready while the template is still held back. Released afterwards, it must no
    // longer change the entry.
    await editor.ready()
    stalled.release()
    await expect(editor.text).toHaveText('Ashore')
    await editor.done()
  }

  // Thirty headings do not fit into the window, so the first one being in view shows that the
  // editor has not scrolled to the end.
  const long = '<h2>Where I woke up</h2><p><br></p>'.repeat(30)
  standIns.coach.publish('/travel-day.html', 'text/html', () => Buffer.from(long))
  const chooser = page.getByRole('dialog', { name: 'Pick a Template' })
  // Starts from a freshly loaded page and finishes its entry, so the calls do not depend on where
  // the test stood before.
  async function choose(name: RegExp, firstQuestion: string): Promise<void> {
    await page.goto(ORIGIN)
    await startEntry(app)
    await page.frameLocator('#editor').getByRole('button', { name: 'Template' }).click()
    await chooser.getByRole('button', { name }).click()
    await expect(editor.text.locator('h2').first()).toHaveText(firstQuestion)
    await editor.ready()
    await expect(editor.text.locator('h2').first()).toBeInViewport()
    await editor.done()
  }
  await choose(/Travel Day/, 'Where I woke up')

  // What is typed there meanwhile answers the first question, or stands without the template.
  for (const [text, end] of [
    [/^Where I woke upInland/, async () => {}],
    ['Inland', () => page.keyboard.press('Escape')],
  ] as const) {
    const stalled = standIns.faults.stall('/travel-day.json')
    await startEntry(app)
    await page.frameLocator('#editor').getByRole('button', { name: 'Template' }).click()
    await chooser.getByRole('button', { name: /Keep the details/ }).click()
    await stalled.reached
    await page.keyboard.type('Inland')
    await end()
    stalled.release()
    await expect(editor.text).toHaveText(text)
    await editor.done()
  }
  // From here on the content host fails for good, and the chooser still has to deliver a template
  // with its questions.
  standIns.faults.fail(/coach-content/, { times: Infinity })
  await choose(/Dream Log/, 'Where was I?')
})
