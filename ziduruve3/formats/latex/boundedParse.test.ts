/*
 * Unclosed brackets must end in an error, here under a faked clock.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { boundedParse } from './boundedParse'

afterEach(() => vi.restoreAllMocks())

test.each([`$${'(a '.repeat(40)}$`, '\\a[b '.repeat(40)])(
  'gives up in time on brackets that are left open: %s',
  (source) => {
    let now = 0
    // Each reading adds 5000, so the deadline is 25000 and the fifth later reading, 30000, passes
    // it.
    vi.spyOn(Date, 'now').mockImplementation(() => (now += 5000))
    expect(() => boundedParse(source)).toThrow('too tangled')
  },
)
