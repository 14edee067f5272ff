/*
 * Tests `drawPicture` with real helper processes, which are crashed, kept busy or left idle to see
 * which drawings fail and which are done again. Fake timers jump over the limits while the
 * processes go on in real time. The later tests settle which pictures get a reduced copy at all,
 * where null means that none was made.
 */
import { fork, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { hugePicture, movingPicture, samplePicture } from '../testing/samples'
import { drawPicture } from './drawPicture'

// The real `fork` still runs; the spy records each process it starts.
vi.mock('node:child_process', { spy: true })

const started = () => vi.mocked(fork).mock.results.map(({ value }) => value as ChildProcess)

test('a crash fails only the pictures being drawn, and an idle process ends', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const picture = await samplePicture().png().toBuffer()
  await expect(drawPicture('png', Buffer.from('no picture'))).rejects.toThrow('unsupported')

  const [first] = started()
  // It would else be done before it crashes, on a busy computer.
  first!.kill('SIGSTOP')
  const drawn = Promise.allSettled([
    drawPicture('png', picture),
    drawPicture('reduced', picture, 4),
  ])
  // The stopped process cannot act on the first signal until the second wakes it, so it crashes
  // with both drawings unfinished.
  for (const signal of ['SIGSEGV', 'SIGCONT'] as const) first!.kill(signal)
  expect(await drawn).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }])

  expect(await drawPicture('png', picture)).toEqual(picture)
  // The unreadable picture at the start did not cost a process: only the crash led to a second
  // one.
  expect(started()).toHaveLength(2)
  const ended = once(started()[1]!, 'exit')
  vi.advanceTimersByTime(5 * 60_000)
  expect(await ended).toEqual([null, 'SIGKILL'])
  expect(await drawPicture('png', picture)).toEqual(picture)
})

test('a picture that is drawn without end fails, and those behind it are drawn', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const blurred = '<rect width="4000" height="9000" filter="url(#blur)"/>'.repeat(500)
  const endless = `<svg xmlns="http://www.w3.org/2000/svg" width="4000" height="9000">
    <filter id="blur"><feGaussianBlur stdDeviation="500"/></filter>${blurred}</svg>`
  const picture = await samplePicture().png().toBuffer()
  const drawn = Promise.allSettled([
    drawPicture('png', Buffer.from(endless)),
    ...[1, 2, 3].map(() => drawPicture('png', picture)),
  ])
  // Reaches the limit for a busy process. It is given up along with all four drawings, and the
  // three behind the endless one are begun again in a new process.
  vi.advanceTimersByTime(60_000)
  const whole = { status: 'fulfilled', value: picture }
  const late = { reason: { message: 'The helper process took too long' } }
  expect(await drawn).toMatchObject([late, whole, whole, whole])
  await expect(drawPicture('reduced', Buffer.from(endless), 4)).rejects.toThrow('no photo')
})

test.each(['gif', 'webp'] as const)(
  'a moving %s is reduced only when it is huge',
  async (format) => {
    const moving = (side: number) => {
      // Two frames lie one above the other, three bytes to a pixel. The fill starts after the
      // first, so one is black and one white, and they cannot pass for a still picture.
      const frames = Buffer.alloc(side * side * 2 * 3).fill(255, side * side * 3)
      const raw = { width: side, height: side * 2, channels: 3, pageHeight: side } as const
      return sharp(frames, { raw }).toFormat(format).toBuffer()
    }
    expect(await drawPicture('reduced', await moving(400), 320)).toBeNull()
    const reduced = await drawPicture('reduced', await moving(2100), 320)
    expect(await sharp(reduced!).metadata()).toMatchObject({ width: 320, height: 320 })
  },
)

test('a moving GIF is as huge as it says, not as its first image', async () => {
  const gif = movingPicture(2)
  // Bytes 6 to 9 of a GIF hold the width and height of its canvas. The frames stay small, yet 3000
  // by 3000 makes the 9,000,000 pixels expected below.
  gif.writeUInt16LE(3000, 6)
  gif.writeUInt16LE(3000, 8)
  expect(await drawPicture('reduced', gif, 320)).not.toBeNull()
  expect(await drawPicture('pixels', gif)).toBe(9_000_000)
  expect(await drawPicture('reduced', movingPicture(2), 320)).toBeNull()
})

test('reduces a picture of more pixels than the library takes by default', async () => {
  // 16,400 squared is 268,960,000 pixels, just above sharp's default limit of 16,383 squared, or
  // 268,402,689.
  const reduced = await drawPicture('reduced', hugePicture(16_400), 320)
  expect(await sharp(reduced!).metadata()).toMatchObject({ width: 320, height: 320 })
}, 60_000)
