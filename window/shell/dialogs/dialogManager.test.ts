/*
 * Checks how the dialog manager orders loading, opening, closing and hiding, with stub loaders in
 * place of real components. Nothing renders here, so the tests hand over instances through
 * `setInstance` themselves. `locked` is state shared by the whole module, and an opening waits for
 * as long as it is true.
 */
import { locked } from '@window/services/lock'
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { createDialogManager } from './dialogManager'
import { globalDialogs, type GlobalDialog } from './globalDialogs'

/**
 * Both replaced entries are "method" dialogs, the kind that is marked as shown before its code has
 * loaded.
 */
function managerLoading(load: GlobalDialog['load'], onFailure = vi.fn()) {
  const dialog = { opens: 'method', load } as const
  return createDialogManager({ ...globalDialogs, settings: dialog, editor: dialog }, onFailure)
}

test('a dialog counts as shown at once, and a close during its loading is not lost', async () => {
  const calls: string[] = []
  const code = Promise.resolve({ default: {} })
  const dialogs = managerLoading(() => code)
  dialogs.setInstance('settings', {
    open: (tab: number) => calls.push(`open ${tab}`),
    close: () => calls.push('close'),
  })
  // Not awaited, so that the next line sees the mark that `open` sets before its first wait.
  const opening = dialogs.open('settings', 3)
  expect(dialogs.isShown('settings')).toBe(true)
  // `close` finds the dialog marked as shown and waits for the mounting too, so it reaches the
  // instance after `open` has.
  await Promise.all([opening, dialogs.close('settings')])
  expect(calls).toEqual(['open 3', 'close'])
})

test('a dialog whose code is here is not loaded again, which would let the next key pass', async () => {
  const load = vi.fn(() => Promise.resolve({ default: {} }))
  const dialogs = managerLoading(load)
  await dialogs.load('editor')
  await dialogs.open('editor', '', null, null)
  expect(load).toHaveBeenCalledOnce()
})

test('a dialog that is asked for behind the lock opens after it', async () => {
  const open = vi.fn()
  const dialogs = managerLoading(() => Promise.resolve({ default: {} }))
  dialogs.setInstance('settings', { open })
  locked.value = true
  const opening = dialogs.open('settings', 3)
  await nextTick()
  expect(open).not.toHaveBeenCalled()
  // Lets the waiting `open` go on; left true, it would also hold up the openings in later tests.
  locked.value = false
  await opening
  expect(open).toHaveBeenCalledWith(3)
})

test('a dialog that fails to load is reported and does not stay marked as shown', async () => {
  const failure = new Error('missing chunk')
  const onFailure = vi.fn()
  const dialogs = managerLoading(() => Promise.reject(failure), onFailure)
  // Resolves although loading failed, since `open` catches the error and passes it to `onFailure`.
  await dialogs.open('editor', '', null, null)
  expect(onFailure).toHaveBeenCalledWith(failure)
  expect(dialogs.isShown('editor')).toBe(false)
})

test('an editor whose set-up failed does not hold back the error page for ever', async () => {
  const dialogs = managerLoading(() => Promise.resolve({ default: {} }))
  // An instance without an `open` method makes the manager hide the dialog again.
  dialogs.setInstance('editor', {})
  await dialogs.open('editor', '', null, null)
  expect(dialogs.isShown('editor')).toBe(false)
})
