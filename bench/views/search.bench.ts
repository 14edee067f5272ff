import { defineBenchmark } from '../measure'
import { RARE_MATCHES, RARE_WORD } from './largeJournal'
import { compareSearch } from './timeSearch'

/** The whole answer for a rare word, against one bare read of all entries. */
export default defineBenchmark({
  unit: 'ms',
  limit: 1.3,
  run: () => compareSearch(RARE_WORD, `[aria-busy=false] [aria-setsize="${RARE_MATCHES}"]`),
})
