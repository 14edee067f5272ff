import { defineBenchmark } from '../measure'
import { COMMON_WORD } from './largeJournal'
import { compareSearch, searchFor } from './timeSearch'

/** The first results for a common word, against one bare read of all entries. */
export default defineBenchmark({
  unit: 'ms',
  limit: 0.25,
  run: () => compareSearch(searchFor(COMMON_WORD), '[aria-busy] [role=option]'),
})
