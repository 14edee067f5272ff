import type { Page } from '@playwright/test'
import sharp from 'sharp'
import { accessibilityFaults } from '../harness/accessibility'
import { expect, test } from '../standins'
import { goTo } from './companionPage'
import {
  button,
  closeEditor,
  editor,
  onStage,
  openEditor,
  openRoom,
  savedRoom,
  savedTotems,
} from './roomScreens'

/**
 * Draws a plain picture in memory, so no image file is needed. The three fields are the form in
 * which Playwright's setFiles takes a file without a path.
 */
async function photo() {
  const create = { width: 500, height: 400, channels: 3, background: '#4f9a94' } as const
  return {
    name: 'sea.png',
    mimeType: 'image/png',
    buffer: await sharp({ create }).png().toBuffer(),
  }
}

test('furnishes the room and finds it after a restart', async ({ app, page, standIns }) => {
  test.slow()
  const user = await openRoom(app, standIns)
  await openEditor(page, 'Wallpapers')
  await button(page, 'Add "Light blue striped wallpaper"').click()
  // A second wallpaper takes the place of the first, which is why the saved list below names only
  // the meadow.
  await button(page, 'Add "Meadow wallpaper"').click()
  await button(page, 'Furniture').click()
  await button(page, 'Add "Floor lamp"').click()
  await button(page, 'Remove "Floor lamp"').click()
  // The button before this one only asks; this one confirms the removal.
  await button(page, 'Remove').click()
  await button(page, 'Add "Armchair"').click()

  await button(page, 'Add "Paper plane"').click()
  await button(page, 'Rotate "Paper plane" by 15 degrees').click()
  await button(page, 'Flip "Paper plane" horizontally').click()
  // The back is the start of the list: the plane was added after the wallpaper and the armchair,
  // yet is saved before both.
  await button(page, 'Move "Paper plane" to back').click()
  await expect(button(page, 'Move "Paper plane" to back')).toBeDisabled()
  const plane = button(page, 'Paper plane')
  // Without a box the result is NaN, which is greater than nothing, so the poll tries again
  // instead of passing by mistake.
  const left = async () => (await plane.boundingBox())?.x ?? Number.NaN
  const before = await left()
  await plane.press('ArrowRight')
  await expect.poll(left).toBeGreaterThan(before)
  // Drops the plane on the middle of the preview. Positions count from there, so x and y must be
  // within 0.05 of 0, and the rotation is 15 after one turn.
  await plane.dragTo(page.getByLabel('Bear and totem preview'))

  // Listens before the click, as the chooser could otherwise open unnoticed.
  const choosing = page.waitForEvent('filechooser')
  await button(page, 'Add "Picture frame"').click()
  await (await choosing).setFiles(await photo())
  await expect
    .poll(() => savedTotems(standIns, user))
    .toEqual(['paper-plane', 'meadow-wallpaper', 'armchair', 'picture-frame'])
  expect(savedRoom(standIns, user)?.positions['paper-plane']).toEqual({
    x: expect.closeTo(0, 1),
    y: expect.closeTo(0, 1),
    rotation: 15,
    flipped: true,
  })
  await expect(button(page, 'Remove "Picture frame"')).toBeVisible()
  expect(await accessibilityFaults(page)).toEqual([])

  const reopened = await app.restart()
  await goTo(reopened, 'Zuzo')
  await expect(onStage(reopened, 'armchair')).toBeVisible()
  await expect(onStage(reopened, 'paper-plane')).toHaveAttribute('style', /15deg\) scaleX\(-1/)
  await expect(onStage(reopened, 'picture-frame').locator('[src*="photoTotems"]')).toBeVisible()
  await expect(reopened.locator('.pageWallpaper')).toHaveCSS('background-image', /meadow/)
  expect(app.errors).toEqual([])
})

test('totems whose saves are still under way are kept over a change of page and a restart', async ({
  app,
  page,
  standIns,
}) => {
  test.slow()
  const user = await openRoom(app, standIns)
  // Set before the first totem is added, so all four are added with no save answered.
  const hanging = standIns.faults.stall('/zuzo/update')
  await openEditor(page, 'Furniture')
  const added = ['Armchair', 'Floor lamp', 'Paper plane', 'Window']
  for (const name of added) await button(page, `Add "${name}"`).click()
  await hanging.reached
  await closeEditor(page)
  const ids = ['armchair', 'floor-lamp', 'paper-plane', 'window']
  const expectAll = async (shown: Page) => {
    await goTo(shown, 'Zuzo')
    for (const id of ids) await expect(onStage(shown, id)).toBeVisible()
  }
  await goTo(page, 'Timeline')
  await expectAll(page)

  // The restart comes while the update still hangs, so the totems have to survive without the
  // service having confirmed them.
  const reopened = await app.restart()
  hanging.release()
  await expectAll(reopened)
  await expect.poll(() => savedTotems(standIns, user)).toEqual(ids)
  // Plays a totem added on another device. The next save has to join the two lists: the four, the
  // second armchair, and then the sunflower.
  savedRoom(standIns, user)?.instances.push({ id: 'elsewhere', totemId: 'sunflower' })
  await openEditor(reopened, 'Furniture')
  await button(reopened, 'Add "Armchair"').click()
  await expect.poll(() => savedTotems(standIns, user)).toEqual([...ids, 'armchair', 'sunflower'])
})

test('what was not saved is sent after a restart, whichever page is open', async ({
  app,
  page,
  standIns,
}) => {
  const user = await openRoom(app, standIns)
  standIns.faults.fail('/zuzo/update', { times: Infinity })
  await openEditor(page, 'Furniture')
  await button(page, 'Add "Armchair"').click()
  await expect(page.locator('.snackbarView.visible')).toContainText('could not be saved')
  await app.quit()
  standIns.faults.clear()
  // The companion is not opened after the start, so the unsent save must go out from whichever
  // page the app shows.
  await app.start()
  await expect.poll(() => savedTotems(standIns, user)).toEqual(['armchair'])
})

test('a room is kept when the catalogue names none of its totems, and returns with them', async ({
  app,
  page,
  standIns,
}) => {
  test.slow()
  // The order of these keys matters: the last check uses it as the expected order of the saved
  // room.
  const room = { armchair: 0.4, 'floor-lamp': -0.4, window: 0 }
  const user = await openRoom(app, standIns, room)
  await expect(onStage(page, 'armchair')).toBeVisible()

  // The catalogue answers properly but names nothing, which must not be taken for an empty room.
  standIns.faults.answerOddly('/_batch', () => ({ totems: [] }))
  const reopened = await app.restart()
  await goTo(reopened, 'Zuzo')
  await openEditor(reopened, 'Furniture')
  await expect(editor(reopened).getByRole('alert')).toContainText('preferences could not be loaded')
  const key = `rideva_zuzo_active_totems:${user.uid}`
  const offline = await reopened.evaluate((name) => localStorage.getItem(name), key)
  // All three totems are still in the app's own copy, and the next check shows that no emptied
  // room was sent.
  expect(JSON.parse(offline ?? '')).toHaveLength(3)
  expect(standIns.server.received('/zuzo/update')).toEqual([])

  await closeEditor(reopened)
  standIns.faults.clear()
  // No button is pressed, so the room has to ask for the catalogue again by itself, which the
  // longer wait leaves time for.
  await expect(onStage(reopened, 'armchair')).toBeVisible({ timeout: 20_000 })
  await openEditor(reopened, 'Furniture')
  await button(reopened, 'Add "Paper plane"').click()
  await expect
    .poll(() => savedTotems(standIns, user))
    .toEqual([...Object.keys(room), 'paper-plane'])
})

test('a room that cannot be read is shown from its copy, and not overwritten', async ({
  app,
  page,
  standIns,
}) => {
  test.slow()
  const user = await openRoom(app, standIns, { armchair: 0.4 })
  await expect(onStage(page, 'armchair')).toBeVisible()
  // Added after the page has read the room, so the copy kept by the app knows only of the
  // armchair.
  savedRoom(standIns, user)?.instances.push({ id: 'addedElsewhere', totemId: 'floor-lamp' })

  standIns.faults.fail('/zuzo/get', { times: Infinity })
  const reopened = await app.restart()
  await goTo(reopened, 'Zuzo')
  await expect(onStage(reopened, 'armchair')).toBeVisible()
  await openEditor(reopened, 'Furniture')
  await expect(editor(reopened).getByRole('alert')).toContainText('preferences could not be loaded')
  // Nothing can be added while only the copy is known. Saving from it would lose the floor lamp,
  // which the last check finds still in place.
  await expect(button(reopened, 'Add "Window"')).toBeHidden()
  expect(standIns.server.received('/zuzo/update')).toEqual([])

  standIns.faults.clear()
  await editor(reopened).getByRole('button', { name: 'Try again' }).click()
  await button(reopened, 'Add "Window"').click()
  await expect.poll(() => savedTotems(standIns, user)).toEqual(['armchair', 'floor-lamp', 'window'])
})

test('neither books nor mascot can be chosen until the saved ones are read', async ({
  app,
  page,
  standIns,
}) => {
  // Set before the room opens, so the saved choices have not been read even once.
  standIns.faults.fail('/zuzo/get', { times: Infinity })
  await openRoom(app, standIns)
  await button(page, 'Customize Zuzo').click()
  const picker = page.getByRole('dialog')
  await expect(picker.getByRole('alert')).toContainText('preferences could not be loaded')
  // One tile of each kind is tried: the first book and the last mascot.
  await expect(picker.locator('.bookShelf .choiceTile').first()).toBeDisabled()
  await expect(picker.locator('.mascots .choiceTile').last()).toBeDisabled()

  standIns.faults.clear()
  await picker.getByRole('button', { name: 'Try again' }).click()
  await expect(picker.locator('.choiceTile[aria-disabled="true"]')).toHaveCount(0)
  await expect(picker.getByRole('alert')).toBeHidden()
})

test('the catalogue recovers from a failure, and comes a page at a time', async ({
  app,
  page,
  standIns,
}) => {
  const { catalogue } = standIns.room
  // Seven more seats bring the furniture to 13 entries, one more than a page of 12, so Load more
  // has a single entry to fetch and then goes away.
  for (let copy = 1; copy <= 7; copy++) {
    catalogue.totems.push({ ...catalogue.get('armchair'), id: `seat${copy}`, name: `Seat ${copy}` })
  }
  await openRoom(app, standIns)
  standIns.faults.fail('/_totems/furniture')
  await openEditor(page, 'Furniture')
  await editor(page).getByRole('button', { name: 'Try again' }).click()
  // Entries begin with Add or Get, and both kinds count towards the page.
  const entries = page.getByRole('button', { name: /^(Add|Get) "/ })
  await expect(entries).toHaveCount(12)
  const loadMore = page.getByRole('button', { name: 'Load more' })
  await loadMore.click()
  await expect(entries).toHaveCount(13)
  await expect(loadMore).toBeHidden()
})

test('furniture whose picture could not be fetched appears when it can be', async ({
  app,
  page,
  standIns,
}) => {
  standIns.faults.fail('/totems/window.svg')
  await openRoom(app, standIns, { window: 0 })
  await expect(onStage(page, 'window')).toBeVisible()
  // Two requests: the one that failed and one more try.
  expect(standIns.server.received('/totems/window.svg')).toHaveLength(2)
})

test('a photo that is finished after the editor has closed is cancelled', async ({
  app,
  page,
  standIns,
}) => {
  const user = await openRoom(app, standIns)
  await openEditor(page, 'Furniture')
  const status = standIns.faults.stall('/photo-totem/status')
  const choosing = page.waitForEvent('filechooser')
  await button(page, 'Add "Picture frame"').click()
  await (await choosing).setFiles(await photo())
  // The photo is being worked on from here, so closing the editor really does interrupt it.
  await status.reached
  await expect(page.getByText('Working on it…')).toBeVisible()
  await closeEditor(page)
  status.release()
  // The service must be left with no photo, and the room with no frame.
  await expect.poll(() => standIns.room.of(user).photos.size).toBe(0)
  expect(savedTotems(standIns, user)).toEqual([])
})

test('the room moves by dragging and by the arrow keys', async ({ app, page, standIns }) => {
  await openRoom(app, standIns, { sunflower: 0.3 })
  const plant = onStage(page, 'sunflower')
  const left = async () => (await plant.boundingBox())?.x ?? Number.NaN
  // Hovering waits until the plant holds still, so the start is measured at rest, and puts the
  // pointer on its middle.
  await plant.hover()
  const start = await left()
  await page.mouse.down()
  // The pointer travels from the plant's middle to 100 px left of its edge, which is 100 px plus
  // half its width. A plant 80 px wide would move 140 px, hence the strict comparison below.
  await page.mouse.move(start - 100, 400, { steps: 4 })
  await page.mouse.up()
  const dragged = await left()
  expect(dragged).toBeLessThan(start - 100)
  // Letting go at the end of a drag must not count as a click on the plant.
  await expect(plant).not.toHaveClass(/selected/)
  await page.keyboard.press('ArrowLeft')
  // The key moves the view to the left, so the plant shifts to the right.
  await expect.poll(left).toBeGreaterThan(dragged + 50)
})

test('the arrow keys turn the stage, but not behind a question', async ({
  app,
  page,
  standIns,
}) => {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await openRoom(app, standIns)
  await openEditor(page, 'Furniture')
  await button(page, 'Add "Armchair"').click()
  await button(page, 'Remove "Armchair"').click()
  const question = page.getByRole('dialog', { name: 'Remove this Totem?' })
  // This key press goes to the question and must not turn the stage.
  await question.press('ArrowRight')
  await question.getByRole('button', { name: 'Cancel' }).click()
  // The question has to be gone before the next key, or it would take that one as well.
  await expect(question).toHaveCount(0)
  await page.keyboard.press('ArrowRight')
  // Only the second press counts. Had the first turned the stage too, it would be one section
  // further, at 5.
  await expect(page.getByRole('group', { name: 'Stage section 4 of 5' })).toBeVisible()
})
