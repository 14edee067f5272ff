import { zipOf, type ZipContents } from '@host/files/testing/zips'
import { expect, type Page } from '@playwright/test'
import { button, openSyncView, selectedJournal, syncAll } from '../accounts/accountScreens'
import { signInWithDrive } from '../accounts/signedIn'
import { chooseImport } from '../data/dataTab'
import { writeEntry } from '../editor/entryEditor'
import { storedRows } from '../editor/storedRows'
import type { App } from '../harness'
import { test, type StandIns } from '../standins'
import type { Drive } from '../standins/journals/drive'
import { seedEntries } from '../views/seed'
import { seededRandom } from '../views/seed/landscapes'
import { byText, localEntries, photoBytes, photoFiles, photoName } from './journalContents'
import { plainCopies, sampleEntries, withoutTags, type Written } from './journalContents'
import { killDuring, VICTIMS } from './killing'

const ROUNDS = Number(process.env.KILL_ROUNDS ?? 8)

interface Activity {
  /** About as many as `work` takes. */
  steps: number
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

/** Once the sync has caught up, both sides hold each entry once, and the drive has its photos. */
async function expectSynced(page: Page, drive: Drive, entries: Written[]): Promise<void> {
  await syncAll(page)
  const onDrive = () =>
    drive.entries.all().map(({ id, text }) => {
      const photos = drive.filesOf(id).map(({ bytes }) => photoName(String(bytes)))
      return { text: withoutTags(text), photos: photos.sort() }
    })
  await expect.poll(() => byText(onDrive())).toEqual(byText(entries))
  const texts = async () => (await storedRows(page, 'entriesV2')).map(({ text }) => text).sort()
  await expect.poll(texts).toEqual(entries.map(({ text }) => text).sort())
  const photos = entries.flatMap((entry) => entry.photos)
  await expect.poll(() => storedRows(page, 'mediaFilesV2')).toHaveLength(photos.length)
}

async function saves(app: App): Promise<Activity> {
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
      const found = await localEntries(app.page)
      expect(found.slice(0, reported)).toEqual(entries.slice(0, reported))
      // The editor stores the text before it spends time on the files.
      const cutShort = entries.slice(reported, reported + 1)
      const allowed = [[], cutShort, cutShort.map(({ text }) => ({ text, photos: [] }))]
      expect(allowed).toContainEqual(found.slice(reported))
    },
  }
}

async function anImport(app: App): Promise<Activity> {
  const entries = sampleEntries(10)
  const members: ZipContents = {}
  for (const { text, photos } of entries) {
    const entry = { schemaVersion: 2, dateOfJournal: '2024-05-01T10:00:00Z', text }
    members[`${text}/${text}.json`] = JSON.stringify(entry)
    for (const name of photos) members[`${text}/${name}.jpg`] = await photoBytes(name)
  }
  const { dialog, confirm } = await chooseImport(app, 'journal.zip', await zipOf(members))
  let reported = 0
  return {
    steps: 20,
    async work() {
      await confirm.click()
      while (await dialog.isVisible()) {
        const counter = /Entries · (\d+)/.exec((await dialog.allTextContents()).join())
        reported = Number(counter?.[1] ?? reported)
      }
    },
    async check() {
      const found = await localEntries(app.page)
      expect(found).toEqual(entries.slice(0, Math.max(found.length, reported)))
    },
  }
}

async function aJournalMove(app: App, standIns: StandIns): Promise<Activity> {
  const entries = sampleEntries(5)
  await seed(app, entries)
  const { drive } = await signInWithDrive(app, standIns)

  async function chooseTarget() {
    const view = await openSyncView(app.page)
    await view.getByRole('group', { name: 'Local' }).getByLabel('Options').click()
    await app.page.getByRole('menuitem', { name: 'Move to Cloud' }).click()
    await app.page.getByRole('radio', { name: 'My Journal' }).click()
  }
  async function move() {
    await button(app.page, 'Move').click()
    await selectedJournal(app.page, 'My Journal').waitFor()
  }

  await chooseTarget()
  return {
    steps: 10,
    work: move,
    async check() {
      const left = await localEntries(app.page)
      const moved = await storedRows(app.page, 'entriesV2')
      expect(left).toEqual(entries.filter(({ text }) => !moved.some((row) => row.text === text)))
      if (left.length > 0) await chooseTarget().then(move)
      await expectSynced(app.page, drive, entries)
      expect(await localEntries(app.page)).toEqual([])
    },
  }
}

async function aSync(app: App, standIns: StandIns): Promise<Activity> {
  const { drive, linkedAccountId } = await signInWithDrive(app, standIns)
  await syncAll(app.page)
  const own = sampleEntries(3)
  const others = sampleEntries(6, 'Elsewhere').map(({ text }) => ({ text, photos: [] }))
  await seed(app, own, linkedAccountId)
  for (const { text } of others) drive.add({ text })
  drive.pageSize = 2
  return {
    steps: 30,
    work: () => syncAll(app.page),
    check: () => expectSynced(app.page, drive, [...own, ...others]),
  }
}

const ACTIVITIES = Object.entries({
  saves,
  'an import': anImport,
  'a journal move': aJournalMove,
  'a sync': aSync,
})

for (let round = 0; round < ROUNDS; round++) {
  const [name, prepare] = ACTIVITIES[round % ACTIVITIES.length]!
  const victim = VICTIMS[round % VICTIMS.length]!

  test(`round ${round}: killing ${victim} during ${name} loses nothing`, async ({
    app,
    standIns,
  }) => {
    test.slow()
    const { steps, work, check } = await prepare(app, standIns)
    // Squared, because the first numbers of evenly spaced seeds lie close together.
    const random = seededRandom((round + 1) ** 2)
    await killDuring(app, standIns, { victim, random, steps }, work)

    await app.start()
    // The photos on the screen have new copies, which last until the application quits.
    const isShown = (path: string) => path.startsWith('cachedFiles/mediaFilesV')
    expect((await plainCopies(app)).filter((path) => !isShown(path))).toEqual([])
    await check()
    await app.quit()
    expect(await plainCopies(app)).toEqual([])
  })
}
