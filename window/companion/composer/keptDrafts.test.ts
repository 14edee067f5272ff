import { bridge } from '@window/services/host/bridge'
import { expect, test, vi } from 'vitest'
import { keptDrafts } from './keptDrafts'

vi.stubGlobal('window', new EventTarget())

test('what was typed before the kept message was back is kept with it', async () => {
  vi.spyOn(bridge, 'invoke').mockImplementation(async (...[, name]) => {
    return (name === 'companion' ? '{"me/drive":"I was "}' : null) as never
  })
  keptDrafts().texts['me/drive'] = 'there'
  await vi.waitFor(() =>
    expect(bridge.invoke).toHaveBeenCalledWith('renderer->main:keepDraft', {
      name: 'companion',
      text: '{"me/drive":"I was there"}',
    }),
  )
})
