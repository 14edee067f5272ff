/*
 * Makes a deletion collide with two edits of the same entry and checks that neither text is lost.
 * One device deletes it, the window and another device each change it, and a held upload fixes the
 * order in which the changes reach the shared folder. Afterwards a freshly linked device must see
 * the same two texts and single photo, and deleting both entries must leave the folder empty.
 */
import { syncAll } from '../accounts/accountScreens'
import { signIn } from '../accounts/signedIn'
import { editEntry, photoFromParis } from '../editor/entryEditor'
import { withoutTags } from '../resilience/journalContents'
import { expect, test } from '../standins'
import { chooseAction, item } from '../views/viewsPage'
import { Device, syncInTurn } from './device'
import { addJournal } from './journal'

test.slow()

test('two devices that bring a deleted entry back at once keep both texts until they are deleted', async ({
  app,
  page,
  standIns,
}) => {
  const journal = addJournal(standIns, 'drive')
  const [other, third] = [await Device.link(journal), await Device.link(journal)]
  await other.write('<p>First</p>')
  await syncInTurn(other, third)
  await signIn(page, journal.user)
  await expect(item(page, 'First')).toBeVisible()
  await syncAll(page)

  await other.save(await other.only(), '<p>Written there</p>')
  await third.delete(await third.only())
  // The deletion is sent first; the other device still keeps its edit to itself.
  await syncInTurn(third)
  const upload = standIns.faults.stall(journal.calls.writeEntry)
  const editor = await editEntry(app, 'First')
  await editor.text.fill('Written here')
  await editor.attach(await photoFromParis(app.files))
  await editor.done()
  await upload.reached
  // The other device syncs while the window's upload is held, so the window has not seen its text.
  await syncInTurn(other)
  upload.release()
  // Two texts and one photo make three files.
  await expect.poll(() => journal.folder?.files().length).toBe(3)

  // The window settles it alone: the other device may never come back.
  await syncAll(page)
  await expect(item(page, 'Written there')).toBeVisible()
  const fresh = await Device.link(journal)
  await syncInTurn(fresh, other)
  const texts = ['Written here', 'Written there']
  for (const device of [other, fresh]) {
    expect((await device.texts()).map(withoutTags).sort()).toEqual(texts)
    expect(await device.db.mediaFilesV1.count()).toBe(1)
  }

  await app.restart()
  for (const text of texts) {
    await item(app.page, text).click()
    await chooseAction(app.page, 'Delete')
    await app.page.getByRole('button', { name: 'Delete Forever' }).click()
    await expect(item(app.page, text)).toHaveCount(0)
  }
  await syncAll(app.page)
  expect(journal.folder?.files()).toEqual([])
})
