import { setTimeout as delay } from 'node:timers/promises'
import { storedRows } from '../editor/storedRows'
import { expect, test } from '../harness'
import { seedEntries } from '../views/seed'
import { longJournal } from '../views/seed/longJournal'
import { canMountSmallDisk, moveToSmallDisk } from './disks'

const ENTRIES = 2000
const DISK_MEGABYTES = 1500

/** The browser first looks for room to reclaim five minutes after it has started. */
const MINUTES = Number(process.env.EVICTION_MINUTES ?? 0)

test('the journal stays while the disk is nearly full', async ({ app }) => {
  test.skip(!MINUTES, 'EVICTION_MINUTES=6 tells how long to wait for the browser to reclaim room')
  test.skip(!canMountSmallDisk(), 'This system gives its users no mount namespace')
  test.setTimeout((MINUTES + 3) * 60_000)
  await seedEntries(app.page, longJournal(ENTRIES, 300))
  const disk = await moveToSmallDisk(app, DISK_MEGABYTES)
  try {
    // The browser takes a disk for nearly full when less than a tenth of it is free.
    await disk.fill(DISK_MEGABYTES / 10 - 5)
    await delay(MINUTES * 60_000)
    // Before a restart, which would bring a lost journal back from its copy.
    expect(await storedRows(app.page, 'entriesV1')).toHaveLength(ENTRIES)
  } finally {
    await app.quit()
    disk.release()
  }
})
