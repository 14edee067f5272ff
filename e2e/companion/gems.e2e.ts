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

test('a watered plant grows, earns gems, and has had enough for the day', async ({
  app,
  page,
  standIns,
}) => {
  await openRoom(app, standIns, { sunflower: 0.3 })
  const plant = onStage(page, 'sunflower')
  // Only what has been painted has a width of its own.
  await expect(plant.locator('.totem-care-glow__light')).toHaveAttribute('width', /\d/)
  await plant.click()
  await expect(page.getByLabel('Level 0 of 2')).toBeVisible()
  await button(page, 'Water "Sunflower"').click()
  await expect(button(page, 'View gem activity: 25')).toHaveText('25')
  await expect(plant.locator('img')).toHaveAttribute('src', /sunflower-1/)
  await expect(plant).not.toHaveClass(/selected/)

  await plant.press('Enter')
  await expect(page.getByLabel('Level 1 of 2')).toBeVisible()
  await plant.press('Escape')
  await expect(page.getByLabel('Level 1 of 2')).toBeHidden()
  // Selecting the plant again still offers the water button. From the plant, two Tabs and Enter
  // must lead to the refusal, so the order of focus matters here.
  await plant.press('Enter')
  await expect(button(page, 'Water "Sunflower"')).toBeVisible()
  for (const key of ['Tab', 'Tab', 'Enter']) await page.keyboard.press(key)
  await expect(page.getByRole('dialog', { name: 'Already watered' })).toBeVisible()
  // The refusal comes without a second request: the one call is the watering that succeeded.
  expect(standIns.server.received('/totem/water')).toHaveLength(1)
  expect(app.errors).toEqual([])
})

test('plants and pets grow while a slow update of the room is under way', async ({
  app,
  page,
  standIns,
}) => {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const user = await openRoom(app, standIns, { sunflower: 0.3 })
  // The stall has to be in place before the goldfish is added, as adding it is what sends the
  // update.
  const update = standIns.faults.stall('/zuzo/update')
  await openEditor(page, 'Plants and pets')
  await button(page, 'Add "Goldfish"').click()
  await closeEditor(page)
  // Without this wait the watering could come before the update, and nothing would overlap.
  await update.reached
  const growth = () => savedRoom(standIns, user)?.instances.map((totem) => totem.growthStage)
  await onStage(page, 'sunflower').click()
  await button(page, 'Water "Sunflower"').click()
  // One entry, at stage 1: the sunflower. The goldfish is missing while its update is held.
  await expect.poll(growth).toEqual([1])
  await expect(onStage(page, 'sunflower')).not.toHaveClass(/selected/)
  // Only the update tells the service of it.
  await onStage(page, 'goldfish').click()
  await button(page, 'Feed "Goldfish"').click()

  // The room is left before the update goes through, so the feeding has to reach the service with
  // the Timeline open. Only then does [1] become [1, 1].
  await goTo(page, 'Timeline')
  update.release()
  await expect.poll(growth).toEqual([1, 1])
})

test('a feeding that fails says so, and can be tried again', async ({ app, page, standIns }) => {
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await openRoom(app, standIns, { goldfish: 0.3 })
  const fish = onStage(page, 'goldfish')
  // Fails a single request, so the second feeding gets through without the fault being cleared.
  standIns.faults.fail('/totem/feed')
  await fish.click()
  await button(page, 'Feed "Goldfish"').click()
  await expect(page.getByText('The goldfish could not be fed.')).toBeVisible()
  await expect(fish).not.toHaveClass(/selected/)
  await fish.click()
  await button(page, 'Feed "Goldfish"').click()
  await expect(fish.locator('.picture')).toHaveAttribute('src', /goldfish-1-0/)
})

// The sums run through the whole test: 20 gems to start with, 10 from the claim make 30, and the
// bookcase takes all 30.
test('the daily reward pays for a totem', async ({ app, page, standIns }) => {
  test.slow()
  const user = await openRoom(app, standIns)
  const balance = editor(page).getByLabel('View gem activity')
  const gemDialog = page.getByRole('dialog', { name: 'Gem activity' })
  await openEditor(page, 'Furniture')
  // With 20 gems the price is not covered, so Get It is disabled. The double click must leave a
  // question that one Cancel closes.
  await button(page, 'Get "Bookcase"').dblclick()
  await expect(button(page, 'Get It')).toBeDisabled()
  await button(page, 'Cancel').click()
  await expect(button(page, 'Cancel')).toBeHidden()
  await button(page, 'Get "Bookcase"').press('Enter')
  await expect(button(page, 'Cancel')).toBeVisible()
  await page.keyboard.press('Tab')
  await expect(button(page, 'Cancel')).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(button(page, 'Get "Bookcase"')).toBeFocused()

  await balance.click()
  await expect(gemDialog.getByLabel('Gem balance: 20')).toBeVisible()
  await expect(button(page, 'Claim')).toBeEnabled()
  expect(await accessibilityFaults(page)).toEqual([])
  await button(page, 'Claim').click()
  await expect(gemDialog).toBeHidden()
  await expect(page.locator('[data-gem-button]')).toHaveText('30')

  // The answer is lost, so the page reports a failure. Trying again must not charge twice: the
  // history below holds one entry of -30.
  standIns.faults.loseAnswer('/totems/purchase')
  await button(page, 'Get "Bookcase"').click()
  await button(page, 'Get It').click()
  await expect(page.getByText('could not be added to your inventory')).toBeVisible()
  expect(savedTotems(standIns, user)).toEqual([])
  await button(page, 'Get It').click()
  await expect.poll(() => savedTotems(standIns, user)).toEqual(['bookcase'])
  await button(page, 'My inventory').click()
  await expect(page.getByRole('button', { name: /^Add "/ })).toHaveText(['Bookcase'])

  await expect(balance).toHaveText('0')
  await balance.click()
  await gemDialog.getByRole('tab', { name: 'History' }).click()
  // An array has to match in number and order, so this also shows that the newest entry comes
  // first.
  await expect(gemDialog.getByRole('listitem')).toHaveText([
    /Bookcase.*-30/,
    /Daily visit.*\+10/,
    /Welcome gems.*\+20/,
  ])
})
