/*
 * Pins the text measures to results worked out by hand.
 */
import { expect, test } from 'vitest'
import { analyze, wordDensity } from './measures'

// The mean word length comes from 19 letters in six words, 3.17 when rounded.
test('reading ease and mean lengths', () => {
  // Six words of one syllable in two sentences: 206.835 - 1.015 * 3 - 84.6.
  expect(analyze('The cat sat. We came home!')).toEqual({
    readability: 119.19,
    wordLength: 3.17,
    sentenceLength: 3,
  })
  // Punctuation alone yields no words, so there is nothing to divide by.
  expect(analyze(' … ')).toEqual({ readability: 0, wordLength: 0, sentenceLength: 0 })
})

test('words are counted whatever their case', () => {
  expect(wordDensity("It's café, CAFÉ.").words).toEqual([
    { word: 'café', count: 2 },
    { word: "it's", count: 1 },
  ])
})
