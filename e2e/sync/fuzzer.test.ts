import { describe, expect, test } from 'vitest'
import { Device, syncInTurn } from './device'
import { contentsOf, Fuzzer, inOrder, keyOf } from './fuzzer'
import { KINDS } from './journal'
import { twoDevices } from './setUp'

const SEEDS = Number(process.env.SYNC_FUZZ_SEEDS ?? 4)
const STEPS = 120

describe.each(KINDS)('three devices on a journal of the kind %s', (kind) => {
  const seeds = Array.from({ length: SEEDS }, (_, index) => index + 1)

  test.each(seeds)('converge and lose nothing with seed %i', async (seed) => {
    const { journal, here, there, stored } = await twoDevices(kind)
    Object.assign(journal.drive ?? journal.folder ?? {}, { pageSize: 3 })
    const devices = [here, there, await Device.link(journal)]
    const fuzzer = new Fuzzer(seed, journal, devices)
    await fuzzer.run(STEPS)
    for (const device of [...devices, ...devices]) await device.sync()
    devices.push(await Device.link(journal))
    await syncInTurn(...devices)

    const entries = inOrder(stored())
    for (const device of devices) expect(await contentsOf(device)).toEqual(entries)

    const keys = entries.map(({ text }) => keyOf(text))
    const photos = entries.flatMap(({ files }) => files)
    expect(keys, 'no entry is doubled').toEqual([...new Set(keys)])
    expect(photos, 'no photo is doubled').toEqual([...new Set(photos)])

    const unsent = [...fuzzer.latestSaves.values()].filter((text) => !fuzzer.uploads.includes(text))
    expect(unsent, 'no save is overwritten before it is sent').toEqual([])

    const kept = [...fuzzer.created].filter((key) => !fuzzer.deleted.has(key))
    expect(kept.length).toBeGreaterThan(0)
    for (const key of kept) {
      const lastUpload = fuzzer.uploads.findLast((text) => keyOf(text) === key)
      expect(entries[keys.indexOf(key)]?.text, 'the later upload wins').toBe(lastUpload)
      expect(keys).toContain(key)
    }
    const lost = [...fuzzer.photos].filter(
      ([name, key]) => kept.includes(key) && !photos.includes(name),
    )
    expect(lost, 'no photo is lost').toEqual([])
  })
})
