import { describe, expect, test } from 'vitest'
import { Device, syncInTurn } from './device'
import { contentsOf, Fuzzer, inOrder, keyOf } from './fuzzer'
import { KINDS } from './journal'
import { opensslKeys, opensslReader, PASSPHRASE } from './opensslKeys'
import { twoDevices } from './setUp'

const SEEDS = Number(process.env.SYNC_FUZZ_SEEDS ?? 4)
const STEPS = 120

const SETTINGS = [
  ...KINDS.map((kind) => ({ kind, encrypted: false })),
  { kind: 'sync', encrypted: true } as const,
]

describe.each(SETTINGS)('three devices, $kind, encrypted: $encrypted', ({ kind, encrypted }) => {
  const driveKeys = encrypted ? opensslKeys() : undefined
  const reveal = driveKeys ? opensslReader(driveKeys) : (text: string) => text
  const seeds = Array.from({ length: SEEDS }, (_, index) => index + 1)

  test.each(seeds)('converge and lose nothing with seed %i', async (seed) => {
    const { journal, here, there, stored, server } = await twoDevices(kind, driveKeys, PASSPHRASE)
    Object.assign(journal.drive ?? journal.folder ?? {}, { pageSize: 3 })
    const devices = [here, there, await Device.link(journal, PASSPHRASE)]
    const fuzzer = new Fuzzer(seed, journal, devices, reveal)
    await fuzzer.run(STEPS)
    for (const device of [...devices, ...devices]) await device.sync()
    devices.push(await Device.link(journal, PASSPHRASE))
    await syncInTurn(...devices)

    const entries = inOrder(stored().map((entry) => ({ ...entry, text: reveal(entry.text) })))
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

    const inPlain = server.received(({ body }) => /entry\d+:/.test(String(body)))
    expect(inPlain.length === 0, 'texts are hidden if the drive is encrypted').toBe(encrypted)
  })
})
