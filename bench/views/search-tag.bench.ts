import { defineBenchmark } from '../measure'
import { RARE_TAG, TAGGED } from './largeJournal'
import { chooseTag, compareSearch } from './timeSearch'

/** The whole answer for a tag that one entry in a hundred carries, against one bare read of all. */
export default defineBenchmark({
  unit: 'ms',
  limit: 0.4,
  run: () => compareSearch(chooseTag(RARE_TAG), `[aria-busy=false] [aria-setsize="${TAGGED}"]`),
})
