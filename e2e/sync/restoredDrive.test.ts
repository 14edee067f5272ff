// A drive that is restored from an older backup, and so lacks what its devices know it to have had.
import { expect, test } from 'vitest'
import type { Drive } from '../standins/journals/drive'
import { Device, syncInTurn } from './device'
import { seeded } from './fuzzer'
import { keyOf } from './ledger'
import { twoDevices } from './setUp'

/**
 * Hands back the setting with `drive` known to be there, so that the tests can change the drive
 * without checking for it each time.
 */
async function restorableDrive() {
  const { drive, ...setting } = await twoDevices('sync')
  if (!drive) throw new Error('No drive')
  return { ...setting, drive }
}

/** Written on Monday and changed on Tuesday. The drive then has Monday's state again. */
async function setBackDrive(listedTextLimit = 1000) {
  const setting = await restorableDrive()
  const { here, there, drive } = setting
  // Set before the first sync, so that the limit holds for whatever the devices are sent.
  drive.listedTextLimit = listedTextLimit
  await here.write('Monday', { tags: ['work'] })
  await syncInTurn(here, there)
  // This takes Monday's state but does not put it back yet: that happens when the caller runs
  // `restore()`. Tuesday's save is still unsent at the return, so a test has to sync before it
  // restores, or the drive would never have had Tuesday.
  const restore = drive.backUp()
  await here.save(await here.only(), 'Monday and Tuesday', { tags: ['work', 'trip'] })
  return { ...setting, restore }
}

test.each(['here', 'there'] as const)('takes no newer words away when starred %s', async (name) => {
  const { restore, ...setting } = await setBackDrive()
  const { here, there, stored } = setting
  await syncInTurn(here, there)
  restore()
  await setting[name].star(await setting[name].only())
  // Two rounds, because what one device puts back in the first may reach the other in the second.
  await syncInTurn(here, there, here, there)
  const tags = ['work', 'trip']
  expect(stored()).toMatchObject([{ text: 'Monday and Tuesday', tags, favourite: true }])
  for (const device of [here, there]) {
    expect(await device.only()).toMatchObject({ text: 'Monday and Tuesday', favourite: true })
  }
})

test.each([
  ['an older state of an entry', 'Monday and Tuesday'],
  ['none of an entry', 'new'],
])('gets back all that it lacks once it has shown %s', async (_, starred) => {
  // Leaves out the `restore` of the setting and takes a later backup below, which also holds an
  // entry that is deleted afterwards.
  const { here, there, drive, stored } = await setBackDrive()
  drive.add({ text: 'deleted on Tuesday' })
  const restore = drive.backUp()
  await syncInTurn(here, there)
  const entryOf = async (text: string) =>
    (await here.entries()).find((entry) => entry.text === text)!
  await here.delete(await entryOf('deleted on Tuesday'))
  await here.write('new', { added: ['a.jpg'] })
  await here.write('new too')
  await syncInTurn(here, there)
  restore()
  await here.star(await entryOf(starred))
  await syncInTurn(here, there)
  const texts = ['Monday and Tuesday', 'new', 'new too']
  for (const device of [here, there]) expect(await device.texts()).toEqual(texts)
  // The backup still held 'deleted on Tuesday', so the drive is allowed more than these texts. The
  // devices are compared exactly, and must not show the deleted entry again.
  expect(stored().map(({ text }) => text)).toEqual(expect.arrayContaining(texts))
  expect(stored().filter(({ favourite }) => favourite)).toMatchObject([{ text: starred }])
  expect(await here.filesOf(await entryOf('new'))).toHaveLength(1)
})

test('still opens an entry of which only the preview had been synced', async () => {
  // With a limit of 0, `there` gets no more than a preview of Tuesday. The full text goes with the
  // restore, so opening has to fall back on Monday's.
  const { here, there, restore } = await setBackDrive(0)
  await syncInTurn(here, there)
  restore()
  expect(await there.open(await there.only())).toMatchObject({ text: 'Monday' })
})

test.each([
  ['the text', 1000],
  ['a preview', 3],
])(
  'keeps both texts when somebody goes on with the old one, and lists %s',
  async (_, listedTextLimit) => {
    const { here, there, journal, restore, stored } = await setBackDrive(listedTextLimit)
    const third = await Device.link(journal)
    await syncInTurn(here, third)
    // With a limit of 3 the third device has a mere preview until it opens the entry, and could
    // not help to keep Tuesday's text.
    for (const entry of await third.entries()) await third.open(entry)
    restore()
    // This one has not heard of Tuesday.
    await there.open(await there.only())
    await there.save(await there.only(), 'Monday and Wednesday', { tags: ['work'] })
    // `there` goes first, so Wednesday's text reaches the drive as a change of Monday's before
    // anybody shows the drive Tuesday's.
    await syncInTurn(there, here, here, third, there, here, third)
    const texts = ['Monday and Tuesday', 'Monday and Wednesday']
    expect(
      stored()
        .map(({ text }) => text)
        .sort(),
    ).toEqual(texts)
    for (const device of [here, there, third]) {
      for (const entry of await device.entries()) await device.open(entry)
      expect(await device.texts()).toEqual(texts)
    }
  },
)

async function openAll(device: Device): Promise<void> {
  for (const entry of await device.entries()) await device.open(entry)
}

/** What three devices write at random, and which of these texts nobody has replaced. */
async function writeAtRandom(random: () => number, devices: Device[], drive: Drive) {
  const latest = new Set<string>()
  let restore: (() => void) | undefined
  let isRestored = false
  for (let step = 1; step <= 60; step++) {
    // Each step draws three numbers, whichever branch follows. Another draw anywhere would change
    // what every seed plays.
    const device = devices[Math.floor(random() * devices.length)]!
    const entries = await device.entries()
    const listed = entries[Math.floor(random() * entries.length)]
    const draw = random()
    if (draw < 0.35) await syncInTurn(device)
    else if (draw > 0.92 && restore && !isRestored) {
      // What only the drive has in full is lost with it.
      for (const each of devices) await syncInTurn(each).then(() => openAll(each))
      restore()
      isRestored = true
    } else if (draw > 0.92) restore ??= drive.backUp()
    else {
      // Draws from 0.35 to 0.45 write a new entry, up to 0.75 edit the listed one and up to 0.92
      // star it. Without a listed entry all of them write a new one.
      const entry = draw < 0.45 ? undefined : listed && (await device.open(listed))
      if (entry && draw > 0.75) await device.star(entry, !entry.favourite)
      else {
        // The step makes each text unique: an entry made in step 12 reads 'entry12:12'.
        const text = `${entry ? keyOf(entry.text) : `entry${step}`}:${step}`
        await device.save(entry, text)
        // When two devices edit the same text, the second finds nothing to delete, and both
        // results stay in `latest`. So both have to survive.
        latest.delete(entry?.text ?? '')
        latest.add(text)
      }
    }
  }
  return [...latest]
}

test.each([1, 2, 3, 4, 5, 6])(
  'a restore takes the latest words of no device away, with seed %i',
  async (seed) => {
    const { here, there, journal, drive, stored } = await restorableDrive()
    // Odd seeds list previews, even ones keep the drive's own limit.
    if (seed % 2) drive.listedTextLimit = 3
    const devices = [here, there, await Device.link(journal)]
    const latest = await writeAtRandom(seeded(seed), devices, drive)
    // Whoever has an entry that the drive lacks finds that out by changing it.
    for (const device of devices) {
      await syncInTurn(device)
      await openAll(device)
      for (const entry of await device.entries()) await device.star(entry)
      await syncInTurn(device)
    }
    await syncInTurn(...devices, ...devices)
    const texts = stored()
      .map(({ text }) => text)
      .sort()
    // Older words may survive as well, but the latest must. The devices then have to agree with
    // the drive exactly.
    expect(texts).toEqual(expect.arrayContaining(latest))
    for (const device of devices) {
      await openAll(device)
      expect(await device.texts()).toEqual(texts)
    }
  },
)
