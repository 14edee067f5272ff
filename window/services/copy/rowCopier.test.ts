import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { miscDb } from '../database'
import { RowCopier } from './rowCopier'

test('a database that the browser closes while it is being opened can be opened again', async () => {
  const close = vi
    .fn()
    .mockImplementationOnce(() => miscDb.backendDB().onclose?.(new Event('close')))
  const invoke = async (channel: string) => {
    if (channel !== 'renderer->main:openCopy') return []
    close()
    return null
  }
  vi.stubGlobal('window', { ridevaBridge: { invoke } })
  new RowCopier(miscDb, { onLost: vi.fn(), onRowsLost: vi.fn(), onFailed: vi.fn() })

  await expect(miscDb.open()).rejects.toThrow('closed it meanwhile')
  void miscDb.open()
  expect(await miscDb.places.count()).toBe(0)
})
