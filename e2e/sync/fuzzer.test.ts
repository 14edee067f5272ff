/*
 * Lets three devices act at random over a faulty network, then checks that they agree with each
 * other and the server, and that nothing was lost or doubled. A Fuzzer makes the random steps and
 * keeps the ledger that judges the outcome. A fourth device, linked at the end, has to reach the
 * same journal from the server alone.
 */
import { describe, expect, test } from 'vitest'
import { Device, syncInTurn } from './device'
import { contentsOf, Fuzzer, inOrder } from './fuzzer'
import { KINDS } from './journal'
import { opensslKeys, opensslReader, PASSPHRASE } from './opensslKeys'
import { twoDevices } from './setUp'

/**
 * The defaults run seeds 1 to 4. To repeat seed 37 alone, set SYNC_FUZZ_FIRST to 37 and
 * SYNC_FUZZ_SEEDS to 1.
 */
const SEEDS = Number(process.env.SYNC_FUZZ_SEEDS ?? 4)
const FIRST_SEED = Number(process.env.SYNC_FUZZ_FIRST ?? 1)
const STEPS = 120

const SETTINGS = [
  ...KINDS.map((kind) => ({ kind, encrypted: false })),
  { kind: 'sync', encrypted: true } as const,
]

describe.each(SETTINGS)('three devices, $kind, encrypted: $encrypted', ({ kind, encrypted }) => {
  const driveKeys = encrypted ? opensslKeys() : undefined
  const reveal = driveKeys ? opensslReader(driveKeys) : (text: string) => text
  const seeds = Array.from({ length: SEEDS }, (_, index) => FIRST_SEED + index)

  test.each(seeds)('converge and lose nothing with seed %i', async (seed) => {
    const { journal, here, there, stored, server } = await twoDevices(kind, driveKeys, PASSPHRASE)
    Object.assign(journal.drive ?? journal.folder ?? {}, { pageSize: 3 })
    // Of some texts, or of all in every other encrypted drive, the change list has only the preview.
    const listedTextLimit = encrypted ? (seed % 2) * 1000 : 9
    if (journal.drive) Object.assign(journal.drive, { listedTextLimit })
    const devices = [here, there, await Device.link(journal, PASSPHRASE)]
    const fuzzer = new Fuzzer(seed, journal, devices, reveal)
    await fuzzer.run(STEPS)
    // Two rounds, because what the last device sends in the first reaches the others only in the
    // second.
    for (const device of [...devices, ...devices]) await device.sync()
    devices.push(await Device.link(journal, PASSPHRASE))
    await syncInTurn(...devices)

    const journals = await Promise.all(devices.map(contentsOf))
    const [entries = []] = journals
    for (const other of journals) expect(other).toEqual(entries)
    const onServer = stored().map((entry) => ({ ...entry, text: reveal(entry.text) }))
    const withoutOrder = <Item extends { files: string[] }>(items: Item[]) =>
      items.map((entry) => ({ ...entry, files: entry.files.toSorted() }))
    expect(withoutOrder(entries)).toMatchObject(withoutOrder(inOrder(onServer)))

    const { ledger } = fuzzer
    const unlisted = journal.unlisted?.() ?? []
    expect(ledger.missedInLists(unlisted), 'every photo is listed').toEqual([])
    // A text that may have copies is left out, but its photos still count.
    const things = entries.flatMap(({ text, files }) =>
      ledger.mayHaveCopies(text) ? files : [text, ...files],
    )
    expect(things, 'nothing is doubled').toEqual([...new Set(things)])
    expect(ledger.judge(entries)).toEqual([])

    const inPlain = server.received(({ body }) => /entry\d+:/.test(String(body)))
    // The plain settings must find such texts, which proves that the pattern works.
    expect(inPlain.length === 0, 'texts are hidden if the drive is encrypted').toBe(encrypted)
  })
})
