/*
 * Checks which part of a growing, shrinking or replaced list useNewestItems shows. Each test swaps
 * the array in a shallow ref and reads the result at once, without awaiting a tick, which works
 * because the watcher under test flushes synchronously.
 */
import { expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { useNewestItems } from './useNewestItems'

/**
 * Items without letters leave the limit of 60 items as the only one that counts.
 */
const noLetters = () => 0
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

test('starts with the newest, and keeps what is shown while more is said', () => {
  const items = shallowRef(upTo(0))
  const { newestItems, hasOlderItems, showOlderItems } = useNewestItems(
    () => items.value,
    noLetters,
  )
  items.value = upTo(150)
  // 150 items less a page of 60 start at 90.
  expect(newestItems.value).toEqual(upTo(150).slice(90))
  items.value = upTo(170)
  expect(newestItems.value[0]).toBe(90)
  showOlderItems()
  expect(newestItems.value[0]).toBe(30)
  showOlderItems()
  expect(newestItems.value).toEqual(upTo(170))
  expect(hasOlderItems.value).toBe(false)
})

test('a talk that comes after its reactions starts with the newest, too', () => {
  const items = shallowRef(upTo(0))
  const { newestItems } = useNewestItems(() => items.value, noLetters)
  items.value = upTo(3)
  items.value = upTo(1003)
  // The start, 943, lies beyond the 3 items there before, so this counts as a loaded talk and not
  // as one that goes on.
  expect(newestItems.value).toEqual(upTo(1003).slice(943))
})

test('a talk that shrinks or starts anew is never cut short', () => {
  const items = shallowRef(upTo(150))
  const { newestItems } = useNewestItems(() => items.value, noLetters)
  items.value = upTo(80)
  // The old start of 90 would show nothing of 80 items, so it drops to 20.
  expect(newestItems.value[0]).toBe(20)
  items.value = upTo(3)
  expect(newestItems.value).toEqual(upTo(3))
})

test('long items come a few at a time, and always enough to scroll', () => {
  const items = shallowRef<number[]>([])
  const { newestItems, showOlderItems } = useNewestItems(
    () => items.value,
    (letters) => letters,
  )
  items.value = [10, 20, 12_000, 12_000, 900_000, 5]
  // Counted from the end, 5 and 900,000 pass the 20,000 letters, and the item that passes the
  // limit is still shown.
  expect(newestItems.value).toEqual([900_000, 5])
  showOlderItems()
  expect(newestItems.value).toEqual([12_000, 12_000, 900_000, 5])
  showOlderItems()
  expect(newestItems.value).toEqual(items.value)
})
