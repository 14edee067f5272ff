import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { crc32, deflateSync } from 'node:zlib'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { samplePicture } from '../testing/samples'
import { drawPicture } from './drawPicture'

vi.mock('node:child_process', { spy: true })

const started = () => vi.mocked(fork).mock.results.map(({ value }) => value as ChildProcess)

test('a crash fails only the pictures being drawn, and an idle process ends', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const picture = await samplePicture().png().toBuffer()
  await expect(drawPicture('png', Buffer.from('no picture'))).rejects.toThrow('unsupported')

  const drawn = Promise.allSettled([
    drawPicture('png', picture),
    drawPicture('reduced', picture, 4),
  ])
  started()[0]?.kill('SIGSEGV')
  expect(await drawn).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }])

  expect(await drawPicture('png', picture)).toEqual(picture)
  expect(started()).toHaveLength(2)
  const ended = once(started()[1]!, 'exit')
  vi.advanceTimersByTime(5 * 60_000)
  expect(await ended).toEqual([null, 'SIGKILL'])
  expect(await drawPicture('png', picture)).toEqual(picture)
})

/** Black and white, without its pixels a few hundred bytes. */
function hugePicture(side: number): Buffer {
  const chunk = (name: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(name), data])
    const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)]
    length.writeUInt32BE(data.length)
    checksum.writeUInt32BE(crc32(body))
    return Buffer.concat([length, body, checksum])
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(side, 0)
  header.writeUInt32BE(side, 4)
  header[8] = 1
  const rows = Buffer.alloc((1 + Math.ceil(side / 8)) * side)
  const chunks = [
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', rows.subarray(0, 0)),
  ]
  return Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), ...chunks])
}

test('reduces a picture of more pixels than the library takes by default', async () => {
  const reduced = await drawPicture('reduced', hugePicture(16_400), 320)
  expect(await sharp(reduced).metadata()).toMatchObject({ width: 320, height: 320 })
}, 60_000)
