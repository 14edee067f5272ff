import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../app/testing/testContext'
import { safeSegment } from './safeSegment'
import { writeAtomically } from './writeAtomically'

test.each(['', '.', '..', 'a/b', 'a\\b', 'a\0'])('refuses the segment %j', (segment) => {
  expect(() => safeSegment(segment)).toThrow()
})

test('a write that breaks off leaves the old file and no draft', async () => {
  const folder = temporaryFolder()
  const target = join(folder, 'entry')
  async function* breakingOff() {
    yield Buffer.from('half')
    throw new Error('lost')
  }
  await writeAtomically(target, 'old')
  await expect(writeAtomically(target, breakingOff())).rejects.toThrow('lost')
  expect([readdirSync(folder), readFileSync(target, 'utf8')]).toEqual([['entry'], 'old'])
})

test('a file large enough to be flushed on its way arrives whole', async () => {
  const target = join(temporaryFolder(), 'video')
  const chunks = [1, 2, 3, 4].map((byte) => Buffer.alloc(9 * 1024 * 1024, byte))
  await writeAtomically(target, Readable.from(chunks))
  expect(readFileSync(target).equals(Buffer.concat(chunks))).toBe(true)
})
