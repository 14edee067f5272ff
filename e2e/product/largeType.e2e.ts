/*
 * Opens chat, editor, timeline, calendar, sign-in and template screens and checks that what a user
 * needs there can be reached in a very small viewport. 450 by 340 is half of 900 by 680 in both
 * directions, which is what a window of that size has left at 200 %. A ratio of 1 asks for the
 * whole element, so a button that is cut off at an edge fails. Where content may need scrolling,
 * the test first scrolls as a user would, by wheel, by typing or by bringing the element into
 * view, and checks afterwards.
 */
import { signInWithDrive, submitSignIn } from '../accounts/signedIn'
import { composer, messageList, openCompanion } from '../companion/companionPage'
import { photoFromParis, startEntry } from '../editor/entryEditor'
import { ORIGIN } from '../harness'
import { expect, test } from '../standins'
import { seedEntries } from '../views/seed'

test('at 200 % in the smallest window, what is written and its buttons are in view', async ({
  app,
  page,
  standIns,
}) => {
  await openCompanion(app, standIns)
  await expect(messageList(page)).toBeVisible()
  await page.setViewportSize({ width: 450, height: 340 })
  // The layout follows the new size with some delay, so the width is polled rather than read once.
  await expect.poll(async () => (await composer(page).boundingBox())?.width).toBeGreaterThan(90)
  for (const name of ['Send message', 'Close chat']) {
    await expect(page.getByRole('button', { name }).last()).toBeInViewport({ ratio: 1 })
  }

  const editor = await startEntry(app)
  // Thirty lines and a last one are taller than 340 pixels, so the text has to scroll for the
  // caret to stay in view.
  await editor.type(`${'Line\n'.repeat(30)}Last`)
  // Positions count from the top of the page's viewport, for elements inside the editor's frame
  // too, so the two can be subtracted.
  const top = async (target = page.locator('#editor')) => (await target.boundingBox())?.y ?? 0
  // The frame fades out at its upper edge.
  const hidden = async () => (await top()) + 16 - (await top(editor.text.getByText('Last')))
  // Negative once the last line starts more than 16 pixels below the frame's top: with the frame
  // at 100 and the line at 130, 100 + 16 - 130 gives -14.
  await expect.poll(hidden).toBeLessThan(0)
  await expect(editor.text.getByText('Last')).toBeInViewport({ ratio: 1 })

  for (const [first, last] of [
    ['Bold', 'Redo'],
    ['Media', 'Location'],
  ] as const) {
    // The wheel turns whatever lies under the pointer, so the pointer has to be over the row
    // first.
    await editor.button(first).hover()
    await page.mouse.wheel(0, 1000)
    await expect(editor.button(last)).toBeInViewport({ ratio: 1 })
  }
})

test('at 200 % in the smallest window, an entry can be edited and the month turned', async ({
  app,
  page,
}) => {
  const media = [await photoFromParis(app.files)]
  await seedEntries(page, [{ date: '2026-03-14T09:00:00Z', text: '<p>Pie</p>', media }])
  await page.setViewportSize({ width: 450, height: 340 })
  await expect(page.getByRole('option').getByText('Pie')).toBeVisible()
  await page.getByRole('option', { name: 'Pie' }).click()
  for (const name of ['Starred', 'Editor', 'View more']) {
    const button = page.getByRole('article').getByRole('button', { name })
    await expect(button).toBeInViewport({ ratio: 1 })
  }

  await page.getByRole('link', { name: 'Calendar' }).click()
  await expect(page.getByRole('group', { name: 'Calendar' })).toBeVisible()
  const month = page.getByRole('heading', { level: 1 })
  // Read before the month is turned, as the last check needs the old heading to compare with.
  const shown = await month.innerText()
  for (const name of ['Previous', 'Next', 'Select Date']) {
    await expect(page.getByRole('button', { name })).toBeInViewport({ ratio: 1 })
  }
  await page.getByRole('button', { name: 'Previous' }).click()
  await expect(month).not.toHaveText(shown)
})

test('at 200 % in the smallest window, a dated photo leaves lines to write in', async ({
  app,
  page,
}) => {
  const editor = await startEntry(app)
  await page.setViewportSize({ width: 450, height: 340 })
  await editor.type('First\nSecond\nLast')
  await editor.attach(await photoFromParis(app.files))
  await expect(editor.button('Yes')).toBeInViewport({ ratio: 1 })
  for (const line of ['Second', 'Last']) {
    await expect(editor.text.getByText(line)).toBeInViewport({ ratio: 1 })
  }

  // Scrolls the text away on purpose: the tiles come into view and the last line leaves it, so
  // that the typing below has something to bring back.
  await editor.button('Yes').hover()
  await page.mouse.wheel(0, 500)
  await expect(editor.tiles.first()).toBeInViewport({ ratio: 1 })
  // Without a ratio, the negated check passes only if no part of the line is in view.
  await expect(editor.text.getByText('Last')).not.toBeInViewport()
  // The caret still stands behind "Last", so this makes "Last line", and the editor has to scroll
  // back to it.
  await editor.type(' line')
  await expect(editor.text.getByText('Last line')).toBeInViewport({ ratio: 1 })
})

test('at 200 % in the smallest window, what was refused or is missing is in view', async ({
  page,
  standIns,
}) => {
  const user = standIns.users.add()
  await page.setViewportSize({ width: 450, height: 340 })
  // Everything but the password is right, so the refusal is about the password, and filling in the
  // right one below is enough to sign in.
  const dialog = await submitSignIn(page, { ...user, password: 'wrong' })
  const refusal = dialog.getByText('Incorrect E-mail and Password.')
  await expect(refusal).toBeInViewport({ ratio: 1 })

  await dialog.getByLabel('Password').fill(user.password)
  await page.keyboard.press('Enter')
  await expect(dialog).toBeHidden()
  await page.getByRole('button', { name: 'Cloud Services' }).click()
  const journals = page.getByRole('dialog', { name: 'Cloud Services' })
  // One scroll has to do for both: "Sync All" must be in view without a further one.
  await journals.getByText('Local', { exact: true }).scrollIntoViewIfNeeded()
  for (const shown of [
    journals.getByText('Local', { exact: true }),
    journals.getByText('Sync All'),
  ])
    await expect(shown).toBeInViewport({ ratio: 1 })
  await page.keyboard.press('Escape')

  await page.getByRole('link', { name: 'Zuzo' }).click()
  await expect(page.getByRole('button', { name: 'Add Rideva Sync Drive' })).toBeVisible()
  const title = page.getByRole('main').getByRole('heading', { level: 1 })
  await title.scrollIntoViewIfNeeded()
  await expect(title).toBeInViewport({ ratio: 1 })

  const left = (selector: string) =>
    page.locator(selector).evaluate((element) => element.getBoundingClientRect().left)
  // The locator takes exactly one element, so this also needs a single notice to be there. It has
  // to begin to the right of the application's own left edge.
  expect(await left('.snackbarView')).toBeGreaterThan(await left('.mainApp > div'))
})

test('at 200 %, the end of a chat and the way into a template are in view', async ({
  app,
  page,
  standIns,
}) => {
  const { drive } = await signInWithDrive(app, standIns)
  standIns.chat.agreed.add(drive.id)
  await page.setViewportSize({ width: 450, height: 340 })
  await page.getByRole('link', { name: 'Zedazev AI' }).click()
  // The keyboard types into whatever has the focus, so the focus has to be there first.
  await expect(page.getByPlaceholder('Ask me a question')).toBeFocused()
  await page.keyboard.type('When?\n')
  // A trial finds out what else would take the click.
  await page.getByRole('button', { name: 'Reset Session' }).click({ trial: true })

  // Corresponds to a window of 1280 by 860 at 200 %.
  await page.setViewportSize({ width: 640, height: 430 })
  await page.goto(`${ORIGIN}/coach/templates/weekly-review`)
  const use = page.getByRole('button', { name: 'Use Template' })
  await use.scrollIntoViewIfNeeded()
  await expect(use).toBeInViewport({ ratio: 1 })
})
