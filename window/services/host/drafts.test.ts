import { expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { bridge } from './bridge'
import { useKeptDraft } from './drafts'

vi.stubGlobal('window', new EventTarget())

test('a save that outlasts its editor still tells the host of its steps, and of its end', async () => {
  const invoke = vi.spyOn(bridge, 'invoke').mockResolvedValue(undefined as never)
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
  const kept = invoke.mock.calls.map(([, draft]) => (draft as { text: string | null }).text)
  expect(kept).toEqual(['{"step":"opened"}', '{"step":"files stored"}', null])
})
