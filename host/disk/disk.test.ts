import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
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
