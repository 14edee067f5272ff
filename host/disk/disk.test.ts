/*
 * Tries the disk helpers on real temporary folders: which names are refused, whether writes arrive
 * whole or not at all, which drafts a sweep takes, and what a full disk leads to. The full disk is
 * imitated with error objects, while the spare file really shrinks and grows.
 */
import { randomUUID } from 'node:crypto'
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { constants } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { expect, test } from 'vitest'
import { safeSegment } from './safeSegment'
import { inSpareRoom, keepSpareRoom } from './spareRoom'
import { temporaryFolder } from './testing/temporaryFolder'
import { startFailureText } from './unwritable'
import { removeStaleDrafts, writeAtomically } from './writeAtomically'

test.each(['', '.', '..', 'a/b', 'a\\b', 'a\0'])('refuses the segment %j', (segment) => {
  expect(() => safeSegment(segment)).toThrow()
})

test('a write that breaks off leaves the old file and no draft', async () => {
  const folder = temporaryFolder()
  const target = join(folder, 'entry')
  // Fails only after a first chunk, so that there is a draft to clean up.
  async function* breakingOff() {
    yield Buffer.from('half')
    throw new Error('lost')
  }
  await writeAtomically(target, 'old')
  await expect(writeAtomically(target, breakingOff())).rejects.toThrow('lost')
  expect([readdirSync(folder), readFileSync(target, 'utf8')]).toEqual([['entry'], 'old'])
})

test('a sweep takes the drafts of a crash, and neither a file nor a write under way', async () => {
  const folder = temporaryFolder()
  const journal = join(folder, 'journal')
  await writeAtomically(join(journal, 'photo.draft'), 'kept')
  // Named like a real draft but unknown to this process, just as one left by a crash would be.
  // `photo.draft` lacks the leading dot and the identifier.
  writeFileSync(join(journal, `.${randomUUID()}.draft`), 'half')
  // The sweep runs while this draft is still waiting for its rename, which would fail if the draft
  // were taken.
  await writeAtomically(join(journal, 'video'), async (draft) => {
    writeFileSync(draft, 'whole')
    await removeStaleDrafts(folder)
  })
  expect(readdirSync(journal).sort()).toEqual(['photo.draft', 'video'])
})

test('a file large enough to be flushed on its way arrives whole', async () => {
  const target = join(temporaryFolder(), 'video')
  // At 9 MiB each, the second and the fourth chunk bring the count to 18 MiB, past the 16 MiB that
  // start a flush. A different byte in each would reveal lost or swapped chunks.
  const chunks = [1, 2, 3, 4].map((byte) => Buffer.alloc(9 * 1024 * 1024, byte))
  await writeAtomically(target, Readable.from(chunks))
  expect(readFileSync(target).equals(Buffer.concat(chunks))).toBe(true)
})

test('a quota that is used up is told as a full disk', () => {
  // The code names no known error, so only the negative number can give the quota away.
  const errno = -constants.errno.EDQUOT
  const error = Object.assign(new Error('mkdtemp'), {
    errno,
    code: `Unknown system error ${errno}`,
  })
  expect(startFailureText(error, 'the folder')).toContain('It may be full')
})

test('on a full disk, what is being written takes the room set aside for it, bit by bit', async () => {
  const folder = temporaryFolder()
  const spareBytes = () => statSync(join(folder, 'spareRoom')).size
  await keepSpareRoom(folder)
  const setAside = spareBytes()
  const full = Object.assign(new Error('write'), { code: 'ENOSPC' })
  // Stands for a write that succeeds once the spare file has given up at least this many bytes.
  const needing = (bytes: number) => async () => {
    if (setAside - spareBytes() < bytes) throw full
  }
  await expect(inSpareRoom(folder, () => Promise.reject(new Error('lost')))).rejects.toThrow('lost')
  expect(spareBytes()).toBe(setAside)
  // This needs 2 MiB of the 8. Pieces double from 64 KiB, so five give 1984 KiB, too little, and
  // six give 4032, which leaves just over half.
  await inSpareRoom(folder, needing(setAside / 4))
  expect(spareBytes()).toBeGreaterThan(setAside / 2)
  // More than the whole reserve: the file shrinks to nothing, and then the write's own error comes
  // through.
  await expect(inSpareRoom(folder, needing(setAside + 1))).rejects.toBe(full)
  await keepSpareRoom(folder)
  expect(spareBytes()).toBe(setAside)
})
