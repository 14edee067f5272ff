/*
 * Checks what becomes of a half-typed address when its edit is confirmed or cut short by work on
 * another row.
 */
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { useTrusteeList } from './useTrusteeList'

const at = (names: string) => [...names].map((name) => (name === '_' ? '' : `${name}@example.com`))

/** The list a, b, c with `text` typed into its middle row. */
function editingMiddle(text: string) {
  const list = reactive(useTrusteeList())
  list.addresses = at('abc')
  list.edit(1)
  list.draft = text
  return list
}

// The last case is faulty because addresses are compared without regard to case, so the edit goes
// on.
test.each([
  ['x@example.com', 'axc'],
  ['', 'ac'],
  ['x@', 'a_c'],
  ['A@example.com', 'a_c'],
])('confirming %j leaves %s', (text, names) => {
  const list = editingMiddle(text)
  list.confirmEdit()
  expect(list.addresses).toEqual(at(names))
  expect(list.isComplete).toBe(!names.includes('_'))
})

// In the second case "x@" is dropped, c moves from row 2 to 1, and the edit must follow it there.
test.each([
  ['x@example.com', 'edit', 2, 'ax_'],
  ['x@', 'edit', 2, 'a_'],
  ['x@', 'edit', 0, '_c'],
  ['x@example.com', 'remove', 0, 'xc'],
  ['x@', 'remove', 2, 'a'],
  ['x@example.com', 'remove', 1, 'ac'],
  ['x@', 'add', 0, 'ac_'],
] as const)('with %j typed, %s of row %i leaves %s', (text, action, index, names) => {
  const list = editingMiddle(text)
  list[action](index)
  expect(list.addresses).toEqual(at(names))
  expect(list.editedIndex ?? -1).toBe(names.indexOf('_'))
})

test('five rows fill the list', () => {
  const list = reactive(useTrusteeList())
  list.addresses = at('abcd')
  expect(list.isFull).toBe(false)
  list.add()
  expect(list.isFull).toBe(true)
})
