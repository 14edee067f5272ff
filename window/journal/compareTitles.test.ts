/*
 * Sorts mixed titles to show that neither capitals nor accents split the list and that numbers
 * count by value.
 */
import { expect, test } from 'vitest'
import { compareTitles } from './compareTitles'

test('tags stand where a reader looks for them', () => {
  const titles = ['Work', 'trip 10', 'école', 'zoo', 'trip 9', 'Ärger', 'family']
  const wanted = ['Ärger', 'école', 'family', 'trip 9', 'trip 10', 'Work', 'zoo']
  expect(titles.sort(compareTitles)).toEqual(wanted)
})
