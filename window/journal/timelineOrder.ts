import { knownJournal } from './knownJournal'
import { placeAgain, timelineIds } from './queries'

/** The ids of all of the journal's entries, newest first. */
export const timelineOrder = knownJournal({
  whole: (journal) => timelineIds(journal),
  changes: placeAgain,
})
