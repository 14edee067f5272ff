/*
 * Drives kept drafts against a mocked `invoke` and reads from its calls which texts the host was
 * given, null being a deletion. The bare `EventTarget` is there because `useKeptDraft` listens for
 * `beforeunload` on the window. The module's state outlives a test: an editor whose scope is not
 * stopped stays among the open drafts of the next.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { AppEvent, bus } from '../bus'
import { bridge } from './bridge'
import { keepOpenDrafts, useKeptDraft } from './drafts'

vi.stubGlobal('window', new EventTarget())

const keptTexts = () =>
  vi.mocked(bridge.invoke).mock.calls.map(([, draft]) => (draft as { text: string | null }).text)

test('a save that outlasts its editor still tells the host of its steps, and of its end', async () => {
  vi.spyOn(bridge, 'invoke').mockResolvedValue(undefined as never)
  const step = ref('opened')
  const editor = effectScope()
  const { keepNow, forget } = editor.run(() =>
    useKeptDraft('entry', {
      changes: [step],
      read: () => ({ step: step.value }),
      isUnsaved: () => true,
    }),
  )!
  editor.stop()
  step.value = 'files stored'
  await keepNow()
  await forget()
  await keepNow()
  // Stopping the scope writes "opened" at once and ends the watching, so "files stored" goes out
  // only through `keepNow`. The last `keepNow` adds no fourth text, since `forget` has set `over`.
  expect(keptTexts()).toEqual(['{"step":"opened"}', '{"step":"files stored"}', null])
})

test('the draft of a saved entry that a slow disk deletes late takes none of the next one', async () => {
  let finishWriting = () => {}
  const slowly = new Promise<never>((resolve) => (finishWriting = resolve as () => void))
  vi.spyOn(bridge, 'invoke').mockClear().mockReturnValueOnce(slowly)
  const write = (text: string) =>
    effectScope().run(() =>
      useKeptDraft('entry', { changes: [], read: () => ({ text }), isUnsaved: () => true }),
    )!
  const saved = write('saved')
  void saved.keepNow()
  const forgotten = saved.forget()
  const next = write('next')
  void next.keepNow()
  // Only now does the first `forget` go on. It noted its own draft before waiting, finds that of
  // `next` under the name, and so sends no null.
  finishWriting()
  await forgotten
  expect(keptTexts()).toEqual(['{"text":"saved"}', '{"text":"next"}'])
  await next.forget()
  expect(keptTexts().at(-1)).toBeNull()
})

test('while no draft can be kept, the writer is told again each minute', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(bridge, 'invoke').mockRejectedValue(new Error('No room'))
  const told = vi.fn()
  bus.on(AppEvent.SHOW_APP_SNACKBAR, told)
  const { keepNow } = effectScope().run(() =>
    useKeptDraft('entry', { changes: [], read: () => ({}), isUnsaved: () => true }),
  )!
  // The calls come at seconds 0 to 49, then 50 to 69. The one at 0 tells the writer, and the one
  // at 60 does so again, a full 60 000 ms later.
  for (const [seconds, times] of [
    [50, 1],
    [20, 2],
  ] as const) {
    for (let second = 0; second < seconds; second++) {
      await keepNow()
      vi.advanceTimersByTime(1000)
    }
    expect(told).toHaveBeenCalledTimes(times)
  }
})

test('a draft that cannot be read holds up neither the others nor who keeps them', async () => {
  vi.spyOn(bridge, 'invoke')
    .mockReset()
    .mockResolvedValue(undefined as never)
  const read = vi.fn<() => object>()
  const writing = effectScope()
  writing.run(() => {
    useKeptDraft('entry', { changes: [], read, isUnsaved: () => true })
    useKeptDraft('chat', { changes: [], read: () => ({ text: 'Hello' }), isUnsaved: () => true })
  })
  read.mockImplementation(() => {
    throw new RangeError('Position out of range')
  })
  await keepOpenDrafts()
  // Only the last text counts, as the editor left open by the test before writes its draft here
  // too.
  expect(keptTexts().at(-1)).toBe('{"text":"Hello"}')
  expect(() => writing.stop()).not.toThrow()
})
