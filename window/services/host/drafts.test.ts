import { expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { bridge } from './bridge'
import { useKeptDraft } from './drafts'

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
  finishWriting()
  await forgotten
  expect(keptTexts()).toEqual(['{"text":"saved"}', '{"text":"next"}'])
  await next.forget()
  expect(keptTexts().at(-1)).toBeNull()
})
