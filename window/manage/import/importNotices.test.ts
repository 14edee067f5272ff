/*
 * Checks the wording of import errors and which notice an import ends with, using mocked notices
 * so that the calls can be counted.
 */
import { expect, test, vi } from 'vitest'
import { showError, whisper } from '../notices'
import { importErrorTexts, reportImport } from './importNotices'

vi.mock('../notices', () => ({ showError: vi.fn(), whisper: vi.fn() }))

const failures = (count: number) =>
  Array.from({ length: count }, (_, position) => ({
    errorCode: 'error.errorMessageImportFailed' as const,
    name: 'Daylio',
    index: position + 1,
  }))

test('a few errors get a notice each, and many share one', () => {
  expect(importErrorTexts(failures(2))).toEqual([
    'Import of Daylio entry 1 failed.',
    'Import of Daylio entry 2 failed.',
  ])
  // Above five errors, they are grouped by code and name: 1000 failures list 20 numbers and count
  // 980 more, while the cancellation keeps its own text.
  expect(
    importErrorTexts([...failures(1000), { errorCode: 'error.errorMessageImportCancelled' }]),
  ).toEqual([
    expect.stringMatching(/^Import of Daylio entry 1, 2, .* 20 \(\+980\) failed\.$/),
    'Import cancelled.',
  ])
})

test('a file without entries is neither passed over in silence nor a success', () => {
  reportImport([], 0, 'holiday.2024.zip')
  expect(showError).toHaveBeenCalledExactlyOnceWith('No ZIP entries found.')
  // Nothing here clears the mocks, so the next test, which does whisper, has to come later.
  expect(whisper).not.toHaveBeenCalled()
})

test('only a file that arrived whole is a success, and otherwise its user hears how much did', () => {
  const unreadable = { errorCode: 'error.errorMessageReadImportFileFailed', name: 'ZIP' } as const
  for (const errors of [[], failures(1), [unreadable]]) reportImport(errors, 1234, 'a.zip')
  // With nothing saved there is no whisper, so four reports make three calls.
  reportImport(failures(2), 0, 'a.zip')
  expect(vi.mocked(whisper).mock.calls).toEqual([
    ['success', 'File successfully imported.'],
    ['success', 'Journal Entries · 1,234'],
    ['success', 'Journal Entries · 1,234'],
  ])
})
