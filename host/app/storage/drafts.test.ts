/*
 * Runs the draft channels against a real temporary folder, calling them as the page would. setUp
 * registers them on a test context and returns short calls for keeping, retrieving and reporting
 * an entry as opened. The tests then change the disk, quit, reset or restart in between and look
 * at what is returned and which files are left. A restart keeps the folder and the keys but gets
 * new channels, so what it finds can come from the disk alone.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Channels } from '../channels'
import { createTestContext } from '../testing/testContext'
import { registerDraftChannels } from './drafts'

function setUp(context = createTestContext()) {
  registerDraftChannels(context)
  const folder = join(context.userDataFolder, 'draftFiles')
  return {
    context,
    restart: () => setUp({ ...context, channels: new Channels() }),
    files: () => readdirSync(folder),
    path: join(folder, 'entry.bin'),
    keep: (text: string | null) =>
      context.channels.invoke('renderer->main:keepDraft', { name: 'entry', text }),
    retrieve: () => context.channels.invoke('renderer->main:retrieveDraft', 'entry'),
    has: () => context.channels.invoke('renderer->main:hasDraft', 'entry'),
    open: () => context.channels.invoke('renderer->main:entryHasOpened', undefined),
  }
}

test('the latest draft is kept, unreadable to others, until it is deleted', async () => {
  const { keep, retrieve, has, path, files } = setUp()
  expect([await retrieve(), await has()]).toEqual([null, false])
  // All three calls are made before a write begins, and a write asks for the text as it begins, so
  // the last one wins.
  await Promise.all(['D', 'Dear', 'Dear diary'].map(keep))
  expect([await retrieve(), await has()]).toEqual(['Dear diary', true])
  expect(readFileSync(path, 'utf8')).not.toContain('Dear')
  await keep(null)
  expect([await retrieve(), await has(), files()]).toEqual([null, false, []])
})

test('a draft that the disk does not take outlasts the window', async () => {
  const { context, keep, retrieve, path } = setUp()
  await keep('Dear diary')
  rmSync(dirname(path), { recursive: true })
  // A file now stands where the folder was, so nothing can be written below it. The text was put
  // in memory before the write failed, and is retrieved from there.
  writeFileSync(dirname(path), '')
  await expect(keep('Dear diary, today')).rejects.toThrow()
  context.loadPage()
  expect(await retrieve()).toBe('Dear diary, today')
})

test('a damaged draft is put aside, where no other replaces it', async () => {
  const { keep, retrieve, path, files } = setUp()
  mkdirSync(dirname(path))
  // Seven bytes are fewer than the IV and the tag take up, so unsealing throws and the file is
  // renamed.
  writeFileSync(path, 'damaged')
  await expect(retrieve()).rejects.toThrow()
  expect(await retrieve()).toBeNull()
  await keep('Next')
  expect(files()).toEqual(['entry.bin', expect.stringMatching(/^entry.bin.\d+.damaged$/)])
})

test('a draft that ends the window each time is tried again after a start without it, then put aside', async () => {
  // With setTimeout faked, the two seconds of an opening never pass by themselves. A mark can then
  // come only from a quit that reports a failure.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const first = setUp()
  const { context, keep, retrieve, open, path, files } = first
  const photo = join(path, '../editor/photo.jpg')
  await keep('Dear diary')
  mkdirSync(dirname(photo))
  writeFileSync(photo, '')
  // None of these endings leaves a mark. Four rounds of each would otherwise pass the limit of
  // three.
  const rounds = {
    opens: open,
    'is killed at once': async () => {},
    'is left at once': () => context.quit(),
  }
  for (const end of Object.values(rounds)) {
    for (let round = 0; round < 4; round++) {
      expect(await retrieve()).toBe('Dear diary')
      await end()
    }
  }
  // Each round adds a mark, because the window fails while the opening is still being timed. The
  // retrieval after the last round throws and puts the entry aside, so the one after that finds
  // nothing.
  async function holdUp({ retrieve, keep }: ReturnType<typeof setUp>, times: number) {
    for (let round = 0; round < times; round++) {
      expect(await retrieve()).toBe('Dear diary')
      // What is typed meanwhile does not show that it opens.
      await keep('Dear diary')
      await context.quit(true)
    }
    await expect(retrieve()).rejects.toThrow()
    expect(await retrieve()).toBeNull()
  }
  await holdUp(first, 3)
  await keep('Another')
  // The first entry is waiting to come back, but a start does not bring it back over a newer one.
  const second = first.restart()
  expect(await second.retrieve()).toBe('Another')
  // With the newer entry deleted, the next start has room for the one that waits.
  await second.keep(null)

  // The computer may have been at fault.
  const third = second.restart()
  expect(files()).toContain('editor')
  // The entry comes back with four marks, which allow one more try. A further failure exceeds
  // four, and this time the files are named as damaged for good.
  await holdUp(third, 1)
  expect(await third.restart().retrieve()).toBeNull()
  expect(files()).toEqual([
    expect.stringMatching(/^editor.\d+.damaged$/),
    expect.stringMatching(/^entry.bin.\d+.damaged$/),
  ])
})

test('a draft is not to blame when the computer sleeps as it opens', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { context, keep, retrieve, files } = setUp()
  await keep('Dear diary')
  for (let round = 0; round < 4; round++) {
    expect(await retrieve()).toBe('Dear diary')
    // Lets the two seconds run out, which writes a mark. Locking then deletes it, so four rounds
    // never add up to the limit.
    vi.runAllTimers()
    await vi.waitFor(() => expect(files()).toContain('entry.openings'))
    context.windowLock.set(true)
    await vi.waitFor(() => expect(files()).not.toContain('entry.openings'))
    context.windowLock.set(false)
  }
})

test('after a reset, the page that is going leaves nothing behind', async () => {
  const { context, keep, retrieve } = setUp()
  await keep('Dear diary')
  await context.reset()
  // The page that asked for the reset may still send its text. The call resolves but keeps nothing
  // until a page loads.
  await keep('Dear diary')
  expect(await retrieve()).toBeNull()
  context.loadPage()
  await keep('A new one')
  expect(await retrieve()).toBe('A new one')
})
