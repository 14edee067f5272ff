import { defineBenchmark } from '../measure'
import { RARE_MATCHES, RARE_WORD } from './largeJournal'
import { compareSearch, searchFor } from './timeSearch'

/** The whole answer for a rare word, against one bare read of all entries. */
export default defineBenchmark({
  unit: 'ms',
  limit: 1.3,
  run: () =>
    compareSearch(searchFor(RARE_WORD), `[aria-busy=false] [aria-setsize="${RARE_MATCHES}"]`),
})
