/*
 * Covers both ways `continued` joins texts: directly at a blank or before punctuation, otherwise
 * with a line break.
 */
import { expect, test } from 'vitest'
import { continued } from './messageFormat'

test.each([
  ['I was ', 'there', 'I was there'],
  ['I was', ' there', 'I was there'],
  ['I was', ', too', 'I was, too'],
  ['I was there', 'Good night', 'I was there\nGood night'],
  [undefined, 'there', 'there'],
])('%j goes on with %j', (text, typed, expected) => {
  expect(continued(text, typed)).toBe(expected)
})
