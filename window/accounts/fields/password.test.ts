/*
 * Checks `isAcceptablePassword` against a table of password, confirmation and verdict.
 */
import { expect, test } from 'vitest'
import { isAcceptablePassword } from './password'

// The refused rows mostly break one rule each: "Abcdefg1! " trims to 9 characters, and the last
// has 4 × 16 + 1 = 65, one too many.
test.each([
  ['Abcdefgh1!', 'Abcdefgh1!', true],
  ['Жжжжжжжж1_', 'Жжжжжжжж1_', true],
  ['Abcdefgh1! ', 'Abcdefgh1!', true],
  ['Abcdefgh1! ', 'Abcdefgh1! ', true],
  ['Abcdefgh1!', 'Abcdefgh1?', false],
  ['Abcdefg1! ', 'Abcdefg1! ', false],
  ['Abcdefgh1~', 'Abcdefgh1~', false],
  ['Abcdefgh1`', 'Abcdefgh1`', false],
  ['abcdefgh1!', 'abcdefgh1!', false],
  ['ABCDEFGH1!', 'ABCDEFGH1!', false],
  ['Abcdefghi!', 'Abcdefghi!', false],
  ['Ab1!'.repeat(16) + 'x', 'Ab1!'.repeat(16) + 'x', false],
])('the password %j confirmed as %j is acceptable: %s', (password, confirmation, expected) => {
  expect(isAcceptablePassword(password, confirmation)).toBe(expected)
})
