/*
 * Measures a text by cutting it into words and sentences with `Intl.Segmenter` in the runtime's
 * default locale. Both exported functions build on the same word list and keep nothing between
 * calls.
 */
import type { TextAnalysis, WordDensity } from '@shared/frames/word'

function wordsOf(text: string): string[] {
  const segments = new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)
  return [...segments].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment)
}

function countSentences(text: string): number {
  const segments = new Intl.Segmenter(undefined, { granularity: 'sentence' }).segment(text)
  // A segment without a letter or digit, such as stray punctuation, is not counted as a sentence.
  return [...segments].filter(({ segment }) => /[\p{L}\p{N}]/u.test(segment)).length
}

/** An estimate for English: groups of vowels, less a silent "e" at the end. */
function countSyllables(word: string): number {
  // "home" becomes "hom" and counts 1. "the" becomes "th", which has no vowel group, so the
  // fallback below gives 1. "table" keeps its "e" after the "l" and counts 2.
  const spoken = word.toLowerCase().replace(/(?<=[^aeiouyl])e$/, '')
  return spoken.match(/[aeiouy]+/g)?.length ?? 1
}

const rounded = (value: number) => Math.round(value * 100) / 100

/** Flesch's reading ease (higher is easier), letters per word and words per sentence. */
export function analyze(text: string): TextAnalysis {
  const words = wordsOf(text)
  // Without this return the means would divide by zero.
  if (words.length === 0) return { readability: 0, wordLength: 0, sentenceLength: 0 }

  const mean = (measure: (word: string) => number) =>
    words.reduce((sum, word) => sum + measure(word), 0) / words.length
  const sentenceLength = words.length / Math.max(countSentences(text), 1)
  return {
    readability: rounded(206.835 - 1.015 * sentenceLength - 84.6 * mean(countSyllables)),
    wordLength: rounded(mean((word) => [...word].length)),
    sentenceLength: rounded(sentenceLength),
  }
}

export function wordDensity(text: string): WordDensity {
  // Lower case comes first, so that "Café" and "CAFÉ" share one count.
  const all = wordsOf(text.toLowerCase())
  const counts = new Map<string, number>()
  for (const word of all) counts.set(word, (counts.get(word) ?? 0) + 1)
  const words = [...counts].map(([word, count]) => ({ word, count }))
  // `total` counts repeated words too. The sort is stable, so words with equal counts stay in
  // order of first appearance.
  return { total: all.length, words: words.sort((first, second) => second.count - first.count) }
}
