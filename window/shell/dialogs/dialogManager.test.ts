import { expect, test, vi } from 'vitest'
import { createDialogManager } from './dialogManager'

test('a dialog counts as shown at once, and a close during its loading is not lost', async () => {
  const calls: string[] = []
  const code = Promise.resolve({ default: {} })
  const dialogs = createDialogManager({ settings: { opens: 'method', load: () => code } }, vi.fn())
  dialogs.setInstance('settings', {
    open: (tab: number) => calls.push(`open ${tab}`),
    close: () => calls.push('close'),
  })
  const opening = dialogs.open('settings', 3)
  expect(dialogs.isShown('settings')).toBe(true)
  await Promise.all([opening, dialogs.close('settings')])
  expect(calls).toEqual(['open 3', 'close'])
})

test('a dialog that fails to load is reported and does not stay marked as shown', async () => {
  const failure = new Error('missing chunk')
  const onFailure = vi.fn()
  const dialogs = createDialogManager(
    { editor: { opens: 'method', load: () => Promise.reject(failure) } },
    onFailure,
  )
  await dialogs.open('editor', '', null, null)
  expect(onFailure).toHaveBeenCalledWith(failure)
  expect(dialogs.isShown('editor')).toBe(false)
})
