/*
 * Checks that a digest carries its own salt and cost, so that matching needs nothing but the typed
 * passcode and the stored text.
 */
import { expect, test } from 'vitest'
import { matchesPasscode, passcodeDigest } from './passcodeDigest'

test('one passcode gives a different digest each time, and each of them matches', async () => {
  const digests = await Promise.all([passcodeDigest('1234'), passcodeDigest('1234')])
  expect(digests[0]).not.toBe(digests[1])
  for (const digest of digests) expect(await matchesPasscode('1234', digest)).toBe(true)
})

test.each([
  ['pâss ', true],
  ['pâss', false],
  ['Pâss ', false],
  ['', false],
])('%j against a digest of "pâss " made at another cost: %s', async (typed, matches) => {
  expect(await matchesPasscode(typed, await passcodeDigest('pâss ', 'salt', 10))).toBe(matches)
})

// The last one has the right scheme, but Number('x') is NaN, which fails the test for at least 1.
test.each([null, '', '1234', 'pbkdf2-sha256$x$y$z'])(
  'nothing opens the digest %j',
  async (digest) => {
    expect(await matchesPasscode('1234', digest)).toBe(false)
  },
)
