/*
 * Kills the host, the browser or both in the middle of some work on the journal, starts the
 * application again and judges what is left. Each preparing function brings the application to a
 * starting point and returns an `Activity`, whose `work` runs under `killDuring` and whose `check`
 * runs after the restart. Both close over the same variables, so that `check` knows how far `work`
 * had come. Readable photos are searched for after the restart and again after the last quit.
 */
import { zipOf, type ZipContents } from '@host/files/testing/zips'
import { expect } from '@playwright/test'
import { button, openSyncView, selectedJournal, syncAll } from '../accounts/accountScreens'
import { chooseImport } from '../data/dataTab'
import { EntryEditor, writeEntry } from '../editor/entryEditor'
import { storedRows } from '../editor/storedRows'
import type { App } from '../harness'
import { test, type StandIns } from '../standins'
import { seedEntries } from '../views/seed'
import { seededRandom } from '../views/seed/landscapes'
import { localEntries, photoBytes, photoFiles } from './journalContents'
import { plainCopies, sampleEntries, type Written } from './journalContents'
import { killDuring, VICTIMS } from './killing'
import { expectSynced, JOURNAL_KINDS, signInWith, storedHere } from './linkedJournals'
import { withdraw, writeElsewhere, type JournalKind } from './linkedJournals'

const ROUNDS = Number(process.env.KILL_ROUNDS ?? 8)

interface Activity {
  /** About as many as `work` takes. */
  steps: number
  /**
   * A rejection before the kill fails the round through the race in `killDuring`; a later one is
   * ignored, since the page is gone by then.
   */
  work(): Promise<unknown>
  /** Judges the application that has started again. */
  check(): Promise<void>
}

async function seed(app: App, entries: Written[], journal = ''): Promise<void> {
  for (const { text, photos } of entries) {
    const media = await photoFiles(app, photos)
    await seedEntries(app.page, [{ date: Date.now(), text, media }], journal)
  }
}

async function saves(app: App): Promise<Activity> {
  // `reported` goes up only after `writeEntry` has returned, so a kill during the second entry
  // leaves it at 1.
  const entries = sampleEntries(2)
  let reported = 0
  return {
    steps: 8,
    async work() {
      for (const { text, photos } of entries) {
        await writeEntry(app, text, { media: await photoFiles(app, photos) })
        reported++
      }
    },
    async check() {
      // What was open is open again, and saving it now saves nothing twice.
      await app.page.getByRole('navigation').first().waitFor()
      const editor = new EntryEditor(app)
      if (await editor.dialog.isVisible()) await (await editor.ready()).done()
      const found = await localEntries(app.page)
      // What was reported must be there with all three photos; for the one entry after it, the
      // next lines are more lenient.
      expect(found.slice(0, reported)).toEqual(entries.slice(0, reported))
      // The last may have been opened only, or lack the photos that were not attached yet.
      const cutShort = entries.slice(reported, reported + 1)
      // If Day0 is reported and the kill hits Day1, then nothing, Day1 with its three photos or
      // Day1 with none may follow, but not Day1 with one or two. Once both are reported,
      // `cutShort` is empty and nothing may follow.
      const allowed = [[], cutShort, cutShort.map(({ text }) => ({ text, photos: [] }))]
      expect(allowed).toContainEqual(found.slice(reported))
    },
  }
}

async function anImport(app: App): Promise<Activity> {
  // Ten is the most for which names sort as their numbers do: Day10 would come before Day2, and
  // the comparison in `check` relies on that order.
  const entries = sampleEntries(10)
  const members: ZipContents = {}
  for (const { text, photos } of entries) {
    const entry = { schemaVersion: 2, dateOfJournal: '2024-05-01T10:00:00Z', text }
    members[`${text}/${text}.json`] = JSON.stringify(entry)
    for (const name of photos) members[`${text}/${name}.jpg`] = await photoBytes(name)
  }
  // The dialog is brought to its confirmation beforehand, so that the counted steps belong to the
  // import itself.
  const { dialog, confirm } = await chooseImport(app, 'journal.zip', await zipOf(members))
  let reported = 0
  return {
    steps: 10,
    async work() {
      await confirm.click()
      // Reads the counter without a pause, to hold the last number shown before the kill. Once the
      // page is gone, the calls reject and end the loop.
      while (await dialog.isVisible()) {
        const counter = /Entries · (\d+)/.exec((await dialog.allTextContents()).join())
        reported = Number(counter?.[1] ?? reported)
      }
    },
    async check() {
      const found = await localEntries(app.page)
      // More entries may be stored than the counter had shown, but not fewer. With 5 reported, 7
      // found are compared with the first seven, while 4 found are compared with the first five
      // and fail.
      expect(found).toEqual(entries.slice(0, Math.max(found.length, reported)))
    },
  }
}

async function aJournalMove(app: App, standIns: StandIns, kind: JournalKind): Promise<Activity> {
  const entries = sampleEntries(5)
  const journal = await signInWith(app.page, standIns, kind)
  const name = journal.cloud.displayName
  // Seeded after the sign-in, which selects the linked journal only while the local one is empty.
  // The clicks below then select the local one, so that `move` can tell its end by the linked name
  // being selected.
  await seed(app, entries)
  await selectedJournal(app.page, name).click()
  await app.page.getByRole('menuitemradio', { name: 'Local' }).click()
  await selectedJournal(app.page, 'Local').waitFor()

  // Kept apart from `move` so that the way to the dialog is not part of the killed work, while
  // `check` can still go through both again.
  async function chooseTarget() {
    const view = await openSyncView(app.page)
    await view.getByRole('group', { name: 'Local' }).getByLabel('Options').click()
    await app.page.getByRole('menuitem', { name: 'Move to Cloud' }).click()
    await app.page.getByRole('radio', { name }).click()
  }
  async function move() {
    await button(app.page, 'Move').click()
    await selectedJournal(app.page, name).waitFor()
  }

  await chooseTarget()
  return {
    steps: 10,
    work: move,
    async check() {
      // What has begun goes on by itself.
      const isMoving = async () =>
        (await storedRows(app.page, 'linkedAccounts')).some(({ movingFrom }) => movingFrom === '')
      // The local entries are read only after the move has ended, because midway they could be any
      // part of the five.
      await expect.poll(isMoving, { timeout: 60_000 }).toBe(false)
      const left = await localEntries(app.page)
      // Either all entries have left or none has. If all five are still here, the move had not
      // taken hold before the kill, and it is made again by hand.
      expect([[], entries]).toContainEqual(left)
      if (left.length > 0) await chooseTarget().then(move)
      await selectedJournal(app.page, name).waitFor()
      await expectSynced(app.page, journal, entries)
      expect(await localEntries(app.page)).toEqual([])
    },
  }
}

async function aSync(app: App, standIns: StandIns, kind: JournalKind): Promise<Activity> {
  const journal = await signInWith(app.page, standIns, kind)
  await syncAll(app.page)
  const own = sampleEntries(3)
  const others = sampleEntries(6, 'Elsewhere').map(({ text }) => ({ text, photos: [] }))
  // Own entries wait here to be pushed while others wait on the server to be pulled, so the kill
  // can fall into either direction.
  await seed(app, own, journal.cloud.linkedAccountId)
  await writeElsewhere(journal, others)
  return {
    // Google Drive takes a request and a transaction for each file.
    steps: journal.folder ? 100 : 60,
    work: () => syncAll(app.page),
    check: () => expectSynced(app.page, journal, [...own, ...others]),
  }
}

async function anUnlinking(app: App, standIns: StandIns, kind: JournalKind): Promise<Activity> {
  const journal = await signInWith(app.page, standIns, kind)
  const selected = selectedJournal(app.page, journal.cloud.displayName)
  await selected.waitFor()
  // Withdrawn before the seeding, so that the entries can't reach the server and this computer
  // holds the only copy.
  withdraw(journal)
  const entries = sampleEntries(3)
  await seed(app, entries, journal.cloud.linkedAccountId)
  return {
    steps: 8,
    async work() {
      // The event makes the window ask the service for its journals again, which is how it learns
      // of the withdrawal.
      await app.page.evaluate(() => dispatchEvent(new Event('online')))
      await selected.waitFor({ state: 'hidden' })
    },
    async check() {
      // Polled, because the restarted application finishes the unlinking by itself. Afterwards the
      // entries must be local, with nothing left under the old account.
      await expect.poll(() => storedRows(app.page, 'linkedAccounts')).toEqual([])
      expect(await localEntries(app.page)).toEqual(entries)
      expect(await storedHere(app.page, journal)).toEqual({ texts: [], files: 0 })
    },
  }
}

const ACTIVITIES = Object.entries({
  saves,
  'an import': anImport,
  'a move to JOURNAL': aJournalMove,
  'a sync with JOURNAL': aSync,
  'the unlinking of JOURNAL': anUnlinking,
})

for (let round = 0; round < ROUNDS; round++) {
  const [activity, prepare] = ACTIVITIES[round % ACTIVITIES.length]!
  const victim = VICTIMS[round % VICTIMS.length]!
  // The first eight rounds meet every kind of journal, and sixty meet every combination.
  const lap = Math.floor(round / ACTIVITIES.length)
  // Round 7 is in lap 1 and takes (7 + 2) % 4 = 1, the self-hosted drive. Without the lap it would
  // take 7 % 4 = 3, the encrypted drive that round 3 has had, and the first eight rounds would
  // miss the self-hosted one.
  const kind = JOURNAL_KINDS[(round + 2 * lap) % JOURNAL_KINDS.length]!
  const name = activity.replace('JOURNAL', kind.name)

  test(`round ${round}: killing ${victim} during ${name} loses nothing`, async ({
    app,
    standIns,
  }) => {
    test.slow()
    const { steps, work, check } = await prepare(app, standIns, kind)
    // Squared, because the first numbers of evenly spaced seeds lie close together.
    const random = seededRandom((round + 1) ** 2)
    await killDuring(app, standIns, { victim, random, steps }, work)

    await app.start()
    // The photos on the screen have new copies, which last until the application quits.
    const isShown = (path: string) => /^cachedFiles\/(mediaFilesV|editor)/.test(path)
    expect((await plainCopies(app)).filter((path) => !isShown(path))).toEqual([])
    await check()
    await app.quit()
    // Nothing is left out this time: the copies made for the screen must have gone with the quit.
    expect(await plainCopies(app)).toEqual([])
  })
}
