import type { Page } from '@playwright/test'
import { syncAll } from '../accounts/accountScreens'
import { signInWithDrive } from '../accounts/signedIn'
import { openRoom } from '../companion/roomScreens'
import { storedRows } from '../editor/storedRows'
import { ORIGIN } from '../harness'
import { button, closeDialog, expectSnackbar, item } from '../linked/journalMenu'
import { openDialog, settings } from '../linked/journalMenu'
import { openSettings } from '../settings/settingsPage'
import { expect, test, type StandIns } from '../standins'
import type { OddReply } from '../standins/frame/faults'
import type { User } from '../standins/users'

/**
 * Lists count as records here, which is why `spoil` has to look for lists first.
 */
const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null

/** The first record's namesake, in which every field has the wrong type. */
function wronglyTyped(record: unknown): unknown {
  if (!isRecord(record)) return {}
  // For example, { id: 'a', tags: [] } becomes { id: {}, tags: 7 }. A null field becomes an empty
  // record.
  const fields = Object.entries(record).map(([name, value]) => [name, isRecord(value) ? 7 : {}])
  return Object.fromEntries(fields)
}

/** Every list also gets a null and a wrongly typed record. */
function spoil(value: unknown): unknown {
  // For example, [{ n: 1 }] becomes [null, { n: {} }, { n: 1 }], and an empty list becomes [null,
  // {}]. The sound records stay, behind the bad ones.
  if (Array.isArray(value)) return [null, wronglyTyped(value[0]), ...value.map(spoil)]
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, spoil(field)]))
}

/**
 * Sent with the default status of 200, so the status alone does not tell it from a real reply.
 */
const HTML = '<!doctype html><title>Sign in to this network</title>'
const INSTEAD: Record<string, OddReply> = {
  'a web page': () => new Response(HTML, { headers: { 'Content-Type': 'text/html' } }),
  'an empty record': () => ({}),
  null: () => null,
}
/**
 * The added reply needs the real one to spoil, whereas those in `INSTEAD` never ask for it. The
 * test of unconfirmed changes therefore takes only the latter.
 */
const REPLIES: typeof INSTEAD = {
  ...INSTEAD,
  'lists with bad records': async (served) => spoil(await served()),
}

async function open(page: Page, path: string): Promise<void> {
  await page.goto(ORIGIN + path)
  await expect(page.locator('.appBar')).toBeVisible()
  await page.waitForLoadState('networkidle')
  // Checked once the network is quiet, because a count of zero would also hold before the replies
  // have arrived.
  await expect(page.getByRole('dialog', { name: 'Oh Snap!' })).toHaveCount(0)
}

/** What odd replies may not touch: the room, on the service and here, and the linked journal. */
async function savedState(page: Page, standIns: StandIns, user: User) {
  const { linkedAccountId } = (await storedRows(page, 'linkedAccounts'))[0] ?? {}
  return {
    linkedAccountId,
    texts: (await storedRows(page, 'entriesV2')).map(({ text }) => text),
    preference: structuredClone(standIns.room.of(user).preference),
    saves: standIns.server.received('/zuzo/update').length,
    offlineRoom: await page.evaluate(
      (uid) => localStorage.getItem(`rideva_zuzo_active_totems:${uid}`),
      user.uid,
    ),
  }
}

for (const { name, calls, pages } of [
  { name: 'the coach', calls: /^\/coach-content/, pages: ['/coach', '/coach/programs/'] },
  { name: 'the functions service', calls: /^\/api\/v1/, pages: ['/', '/zuzo'] },
  { name: 'the saved preferences', calls: /\/zuzo\/get$/, pages: ['/zuzo'] },
  { name: 'the sync service', calls: /^\/v1/, pages: ['/'] },
  { name: 'the conversation service', calls: /^\/zedazev/, pages: ['/zuzo'] },
]) {
  test(`odd replies of ${name} take no page down and touch nothing saved`, async ({
    app,
    page,
    standIns,
  }) => {
    test.slow()
    const user = await openRoom(app, standIns, { armchair: 0.4, 'floor-lamp': -0.4 })
    // The entry is added and synced while the replies are still sound, so that there is something
    // to lose.
    const [drive] = standIns.sync.drives.values()
    drive?.add({ text: 'A day at the lake' })
    await syncAll(page)
    const saved = await savedState(page, standIns, user)
    // An empty snapshot would equal another empty one, so this first makes sure that the entry and
    // the room are in it.
    expect(saved).toMatchObject({
      texts: ['A day at the lake'],
      offlineRoom: expect.stringContaining('floor-lamp'),
    })
    for (const [kind, reply] of Object.entries(REPLIES)) {
      await test.step(kind, async () => {
        standIns.faults.answerOddly(calls, reply)
        for (const path of pages) await open(page, path)
        // Compared before `clear`, so that no sound reply can mend the state first.
        expect(await savedState(page, standIns, user)).toEqual(saved)
        standIns.faults.clear()
      })
    }
  })
}

test('a change counts as made only once the service confirms it', async ({
  app,
  page,
  standIns,
}) => {
  test.slow()
  const { drive } = await signInWithDrive(app, standIns, { passphrase: 'open sesame' })
  // With a plan in place the box starts out checked, so the click asks to end it, and a change
  // that fails must leave it checked.
  drive.legacy = { interval: 182, trusteeEmails: ['bo@example.com'] }
  await openSettings(page, 'Data')
  const plan = settings(page).getByRole('checkbox', { name: 'Set Up Legacy' })
  // A well-formed refusal has to end the same way as the odd replies.
  for (const [kind, reply] of Object.entries({ ...INSTEAD, refusal: () => ({ error: 'Busy' }) })) {
    await test.step(kind, async () => {
      standIns.faults.answerOddly(/legacy\/create|accounts\/(delete|encryption)/, reply)
      await plan.click()
      // The message comes first: only after it has the reply been dealt with, and the state of the
      // box means something.
      await expectSnackbar(page)
      await expect(plan).toBeChecked()
      const encryption = await openDialog(page, 'End-to-end encryption')
      await encryption.getByLabel('Enable').uncheck()
      await button(encryption, 'Save').click()
      await expectSnackbar(page)
      await closeDialog(encryption, 'Cancel')
      const deletion = await openDialog(page, 'Delete Drive', 'Delete forever?')
      await button(deletion, 'Delete Forever').click()
      await expectSnackbar(page)
      standIns.faults.clear()
    })
  }
  // After four attempts, one for each of the three odd replies and one for the refusal, the drive
  // can still be deleted, so it is still there.
  await expect(item(page, 'Delete Drive')).toBeVisible()
})
