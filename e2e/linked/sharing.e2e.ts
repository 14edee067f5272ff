import { accessibilityFaults } from '../harness/accessibility'
import { expect, test } from '../standins'
import { bodies, button, clipboard, closeDialog, expectSnackbar, item } from './journalMenu'
import { openDataTab, openDialog, retryFailedRead, userWithDrive } from './journalMenu'

// Each message is waited out before the next is provoked.
test.slow()

test('the owner invites and removes members', async ({ page, standIns }) => {
  const { user, drive } = userWithDrive(standIns)
  // The second of them has no display name and is listed as "User".
  drive.members.push(standIns.users.add({ displayName: 'Bo' }).uid, standIns.users.add().uid)
  await openDataTab(page, user)
  // The faults are queued after the tab has settled, so that no request made while it opens uses
  // up the failure meant for the member list.
  await expect(item(page, 'Backups')).toBeEnabled()
  for (const path of ['/accounts/get', '/share/invite', '/share/remove']) standIns.faults.fail(path)
  const dialog = await openDialog(page, 'Shared Journal')
  await retryFailedRead(dialog)
  const people = dialog.getByRole('listitem')
  await expect(people).toHaveText([/Ada Writer.*Owner/, /Bo.*Member/, /User.*Member/])

  await button(dialog, /^Invite/).click()
  await expectSnackbar(page)
  await button(dialog, /^Invite/).press('Enter')
  // The button gives way to a section that takes the focus. From there two Tabs are enough to get
  // the code copied, without a click.
  await expect(dialog.locator('section:focus')).toBeVisible()
  for (const key of ['Tab', 'Tab']) await page.keyboard.press(key)
  await expect(dialog).toContainText('Invite code copied!')
  // Comparing the whole list also proves that the failed first try left no invitation behind.
  expect([await clipboard(page)]).toEqual([...standIns.sync.invitations.keys()])
  expect(await accessibilityFaults(page)).toEqual([])

  await button(dialog, 'Remove Bo').click()
  await expectSnackbar(page)
  await button(dialog, 'Remove Bo').click()
  await expect(people).toHaveCount(2)
  // The owner is among the members by uid, and the unnamed user was the third to be added.
  expect(drive.members).toEqual([user.uid, 'user3'])
})

test('a late invite code is shown for its own drive only', async ({ page, standIns }) => {
  const { user } = userWithDrive(standIns)
  standIns.sync.addDrive(user, 'Second')
  await openDataTab(page, user)
  // The stalled call can be awaited at two points: its arrival at the server, and its release
  // further down. Between them the dialog is closed and the drive changed.
  const invitation = standIns.faults.stall('/share/invite')
  const dialog = await openDialog(page, 'Shared Journal')
  await button(dialog, /^Invite/).click()
  await invitation.reached
  await closeDialog(dialog)

  await item(page, 'Second').click()
  await openDialog(page, 'Shared Journal')
  await expect(button(dialog, /^Invite/)).toBeVisible()
  // The listener is set before the release, and the check after it waits for the answer to have
  // come. Otherwise the missing text box would prove nothing.
  const answer = page.waitForEvent('requestfinished', (request) =>
    request.url().endsWith('/invite'),
  )
  invitation.release()
  await answer
  await expect(dialog.getByRole('textbox')).toHaveCount(0)
  await closeDialog(dialog)

  await item(page, 'My Journal').click()
  await openDialog(page, 'Shared Journal')
  // Back on the first drive the code is there without another invitation, so the late answer was
  // kept for the drive that asked.
  await expect(dialog.getByRole('textbox')).toHaveValue(
    [...standIns.sync.invitations.keys()].join(),
  )
})

test('a member can only leave', async ({ page, standIns }) => {
  const { drive } = userWithDrive(standIns)
  const member = standIns.users.add({ displayName: 'Bo' })
  drive.members.push(member.uid, standIns.users.add().uid)
  await openDataTab(page, member)
  const dialog = await openDialog(page, 'Shared Journal')
  // There is a third person in the journal, but the one button is the member's own, which serves
  // for leaving.
  await expect(button(dialog, /^Remove/)).toHaveCount(1)
  await expect(button(dialog, /^Invite/)).toHaveCount(0)
  await expect(item(page, 'Backups')).toBeDisabled()
  // The title becomes part of a regular expression, so this looks for two items at once.
  await expect(item(page, '(End-to-end|Assign)')).toHaveCount(0)
  await button(dialog, 'Remove Bo').click()
  await expect(dialog).toBeHidden()
  await expect(item(page, 'My Journal')).toHaveCount(0)
})

test('web links are paged, deleted, copied and opened', async ({ app, page, standIns }) => {
  const { user, drive } = userWithDrive(standIns)
  // Three links at two to a page: the second page brings the last one, and the button for more
  // goes away.
  drive.pageSize = 2
  const { url } = standIns.webLinks.add(drive, { title: 'Lisbon', description: 'Our week away' })
  standIns.webLinks.add(drive, { title: 'Garden', description: 'For Bo', hasPassphrase: true })
  standIns.webLinks.add(drive, { title: 'Wedding' })
  await openDataTab(page, user)
  const dialog = await openDialog(page, 'Shared Web Links')
  const links = dialog.getByRole('listitem')
  await button(dialog, 'Load more').click()
  await expect(links).toHaveText([/Lisbon/, /Garden/, /Wedding/])
  await expect(button(dialog, 'Load more')).toHaveCount(0)
  expect(await accessibilityFaults(page)).toEqual([])

  // The first failure hits the deletion and the second the reading of the list that follows. A
  // list that could not be read must not pass for an empty one.
  standIns.faults.fail(/webLinks/, { times: 2 })
  await button(dialog, 'Remove Garden').click()
  await expectSnackbar(page)
  await expect(dialog).not.toContainText('No web links.')
  await retryFailedRead(dialog)
  await button(dialog, 'Remove Garden').click()
  await expect(links).toHaveText([/Lisbon/, /Wedding/])
  // Ids follow the order of adding, which makes Garden the second link. The same deletion is sent
  // twice, once in vain.
  const deletion = { syncDriveId: drive.id, webLinkId: 'link2' }
  expect(bodies(standIns, '/webLinks/delete')).toEqual([deletion, deletion])

  await button(dialog, /^Lisbon/).click()
  await dialog.getByRole('textbox', { name: 'URL' }).click()
  await expect(dialog).toContainText('URL copied!')
  await button(dialog, 'Go to Web Link').click()
  await expect.poll(() => app.openedLinks()).toEqual([url])
})
