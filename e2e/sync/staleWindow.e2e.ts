/*
 * Plays an app window against a second device that changes the same entries behind its back, for
 * the journal kinds in KINDS. Three stale states follow in one run: a star set on an old text, an
 * upload whose answer the killed app did not get, and a deletion that could not be sent. The parts
 * build on each other, as the last check counts on both entries.
 */
import { signIn } from '../accounts/signedIn'
import { writeEntry } from '../editor/entryEditor'
import { expect, test } from '../standins'
import { chooseAction } from '../views/viewsPage'
import { Device, syncInTurn } from './device'
import { addJournal, KINDS } from './journal'

test.slow()

for (const kind of KINDS) {
  test(`${kind}: a window that has not heard of a change does not undo it`, async ({
    app,
    page,
    standIns,
  }) => {
    const { faults } = standIns
    const journal = addJournal(standIns, kind)
    const other = await Device.link(journal)
    // Syncs before the edit to work on the newest entry, and after it to hand the change on.
    const extend = async (text: string, pages = 'Two') => {
      await syncInTurn(other)
      const entry = (await other.entries()).find((row) => row.text?.includes(text))
      await other.save(entry, `<p>${text} ${pages} more pages.</p>`)
      await syncInTurn(other)
    }
    const texts = () => journal.stored().map(({ text }) => text.replace(/<[^>]+>/g, ''))
    const listed = (text: string) => app.page.getByRole('option').filter({ hasText: text })

    await other.write('<p>Starred.</p>')
    await syncInTurn(other)
    await signIn(page, journal.user)
    await listed('Starred.').click()
    await extend('Starred.')
    await page.getByRole('article').getByRole('button', { name: 'Starred' }).click()
    await expect
      .poll(() => other.sync().then(() => other.only()))
      .toMatchObject({ favourite: true, text: '<p>Starred. Two more pages.</p>' })
    await expect(listed('Starred. Two more pages.')).toBeVisible()

    const upload = faults.stall(journal.calls.writeEntry)
    await writeEntry(app, 'Unanswered.')
    await upload.reached
    // Killed while the upload is held, the app cannot learn that the server stored the entry.
    await app.quit('SIGKILL')
    upload.release()
    await expect.poll(texts).toContain('Unanswered.')
    await extend('Unanswered.')
    await app.start()
    await expect(listed('Unanswered. Two more pages.')).toBeVisible()

    faults.atRandom = () => ({ kind: 'drop' })
    await listed('Unanswered.').click()
    await chooseAction(app.page, 'Delete')
    await app.page.getByRole('button', { name: 'Delete Forever' }).click()
    await expect(listed('Unanswered.')).toHaveCount(0)
    await app.quit()
    faults.clear()
    // A change made elsewhere outweighs the deletion that was not sent, so the entry comes back.
    await extend('Unanswered.', 'Ten')
    await app.start()
    await expect(listed('Unanswered. Ten more pages.')).toBeVisible()
    expect(texts().sort()).toEqual(['Starred. Two more pages.', 'Unanswered. Ten more pages.'])
  })
}
