import { signInWithDrive } from '../accounts/signedIn'
import { enterThrice } from '../harness/keys'
import { choose, openSettings } from '../settings/settingsPage'
import { expect, test } from '../standins'
import { button, closeDialog, expectSnackbar, item, openDataTab, openDialog } from './journalMenu'
import { settings, userWithDrive } from './journalMenu'

// Each message is waited out before the next is provoked.
test.slow()

test('a plan is saved, and unticking it at once ends it', async ({ app, page, standIns }) => {
  const { drive } = await signInWithDrive(app, standIns, { passphrase: 'open sesame' })
  await openSettings(page, 'Data')
  const box = settings(page).getByRole('checkbox', { name: 'Set Up Legacy' })
  await expect(item(page, 'Assign a trustee')).toBeDisabled()
  await box.check()
  const dialog = await openDialog(page, 'Assign a trustee', 'Legacy')
  const next = button(dialog, 'Next')
  await next.click()
  await choose(page, 'Set a waiting period', '12 Months')
  await next.click()
  // One text box is open at a time: adding the second trustee turns the first address into an
  // entry. The second address lacks a full domain, which blocks the next step until it is
  // corrected.
  for (const address of ['bo@example.com', 'cy@example']) {
    await button(dialog, 'Add Trustee').click()
    await expect(dialog.getByRole('textbox')).toBeFocused()
    await dialog.getByRole('textbox').fill(address)
  }
  await expect(next).toBeDisabled()
  await expect(dialog.getByRole('textbox')).toHaveAccessibleDescription('Invalid e-mail')
  await dialog.getByRole('textbox').fill('cy@example.com')

  standIns.faults.fail('/legacy/create')
  await next.click()
  await expectSnackbar(page)
  // The failure kept the wizard on the same step with its entries, so pressing again is enough.
  await next.click()
  await expect(dialog).toContainText('Your account is end-to-end encrypted.')
  await next.click()
  await expect(dialog).toContainText("After 363 days of inactivity, we'll contact you 28 days")
  await closeDialog(dialog, 'Done')
  // Twelve months are kept as 365 days, and the address still in the text box at the time of Next
  // is saved too.
  expect(drive.legacy).toEqual({
    interval: 365,
    trusteeEmails: ['bo@example.com', 'cy@example.com'],
  })

  // Ending a plan goes through the same call as saving one. When it fails, the box must be ticked
  // again, as the plan still exists.
  standIns.faults.fail('/legacy/create')
  await box.click()
  await expectSnackbar(page)
  await expect(box).toBeChecked()
  await box.click()
  await expect(box).not.toBeChecked()
  expect(drive.legacy).toBeNull()
})

test('the wizard opens with the plan, or not at all', async ({ page, standIns }) => {
  const { user, drive } = userWithDrive(standIns)
  drive.legacy = { interval: 365, trusteeEmails: ['bo@example.com'] }
  await openDataTab(page, user)
  const dialog = await openDialog(page, 'Assign a trustee', 'Legacy')
  // Just one of the three Enters may count: the waiting period is the second step, and further
  // presses would have gone past it.
  await enterThrice(button(dialog, 'Next'))
  await expect(dialog).toContainText('12 Months')
  await button(dialog, 'Next').click()
  await button(dialog, 'Remove bo@example.com').click()
  await button(dialog, 'Next').click()
  await expect(dialog).toContainText('No trustees have been added.')
  await closeDialog(dialog, 'Done')
  // Removing the last trustee leaves a plan with an empty list, unlike unticking the box, which
  // leaves null.
  expect(drive.legacy).toEqual({ interval: 365, trusteeEmails: [] })

  // The failure lasts for the rest of the test, so no repeated read can succeed and open the
  // wizard without its plan.
  standIns.faults.fail('/accounts/get', { times: Infinity })
  await item(page, 'Assign a trustee').click()
  await expectSnackbar(page)
  await expect(dialog).toHaveCount(0)
})
