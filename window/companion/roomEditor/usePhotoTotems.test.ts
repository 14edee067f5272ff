/*
 * Drives a photo from the picked file to its cancellation or refusal, against a mocked service
 * that keeps answering that the photo is still processing. A shared helper sets up a page scope
 * and an editor signal, starts the pick and runs the fake clock until it settles. The tests then
 * compare the sequence of service calls, named by the last segment of each path, and whether an
 * error notice appeared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, onScopeDispose, type EffectScope } from 'vue'
import { createScope } from '../core/scope'
import type { Preferences } from '../preferences/usePreferences'
import { useRoom } from '../room/useRoom'
import { sampleTotem } from '../totems/testing/sampleTotem'
import { useTotems } from '../totems/useTotems'
import { usePhotoTotems } from './usePhotoTotems'

const { postAsUser, errorNotice } = vi.hoisted(() => ({
  postAsUser: vi.fn(),
  errorNotice: vi.fn(),
}))
vi.mock('../core/functionsClient', () => ({ callAsUser: postAsUser }))
vi.mock('../core/notices', () => ({ errorNotice }))
vi.mock('@window/services/i18n', () => ({ t: (key: string) => key }))
vi.mock('@window/accounts/accountService', () => ({
  accountService: { uploadMediaStorageBytes2: async () => {} },
}))

const TEN_MIB = 10 * 1024 * 1024
const place = vi.fn()
const calls = () => postAsUser.mock.calls.map(([path]) => path.split('/').at(-1))

async function pick(
  type: string,
  size: number,
  { page = effectScope(), editor = new AbortController() } = {},
) {
  const photoTotems = page.run(() => {
    const scope = createScope()
    // Stopping the page scope moves the drive on, which is how the pick learns that its page has
    // been left.
    onScopeDispose(scope.drive.next)
    return usePhotoTotems(scope, useRoom(useTotems()), { loading: false } as Preferences)
  })
  const file = new File([new Uint8Array(size)], 'photo', { type })
  const instance = { id: 'frame', totemId: 'chair' }
  const { signal } = editor
  // The clock has to run beside the pick: awaited alone, the pick would hang in its first pause
  // between two status reads.
  await Promise.all([
    photoTotems?.pickPhotoForTotem({ file, totem: sampleTotem(), instance, signal, place }),
    vi.runAllTimersAsync(),
  ])
  // Whatever the outcome, no preview may be left behind, or the next pick would be ignored.
  expect(photoTotems?.processing).toBeUndefined()
}

beforeEach(() => {
  // The reset also drops the mocked reply, so that is set again below for each test.
  vi.resetAllMocks()
  vi.useFakeTimers()
  vi.stubGlobal('window', globalThis)
  postAsUser.mockResolvedValue({ photoId: 'p', sourcePath: 'photos/p', status: 'processing' })
})
afterEach(() => void vi.useRealTimers())

type Open = { page: EffectScope; editor: AbortController }

// One byte over the limit, an empty file and a type outside the accepted list are each turned down
// before the first call.
test.each([
  ['image/jpeg', TEN_MIB + 1],
  ['image/png', 0],
  ['image/webp', 1],
])('refuses %s of %i bytes', async (type, size) => {
  await pick(type, size)
  expect(calls()).toEqual([])
  expect(errorNotice).toHaveBeenCalledWith('zuzo.errors.invalidPhotoTotemImage')
})

test('a photo that is never finished is given up and cancelled', async () => {
  await pick('image/jpeg', TEN_MIB)
  // Exactly 10 MiB is still accepted, and the wait then uses up all its 60 status reads before it
  // cancels.
  expect(calls()).toEqual(['initiate', ...Array(60).fill('status'), 'cancel'])
  expect(place).not.toHaveBeenCalled()
  expect(errorNotice).toHaveBeenCalledWith('zuzo.errors.photoTotemUploadFailed')
})

test.each([
  ['page', (open: Open) => open.page.stop()],
  ['editor', (open: Open) => open.editor.abort()],
])(
  'a photo that is unfinished when the %s is left is cancelled without a word',
  async (_, leave) => {
    const open = { page: effectScope(), editor: new AbortController() }
    // Status is read at about 0 and 1000 ms, so leaving at 1500 ms falls into the second pause:
    // two reads, no third, then the cancellation.
    setTimeout(() => leave(open), 1500)
    await pick('image/png', 1, open)
    expect(calls()).toEqual(['initiate', 'status', 'status', 'cancel'])
    expect(errorNotice).not.toHaveBeenCalled()
  },
)
