/*
 * Fetches mascots from the remote catalogue and passes on the records that validateMascot accepts.
 * The catalogue call first asks for the list of ids, then fetches those mascots side by side in
 * the same locale, and settles which one is the default.
 */
import { anyRecord } from '@window/services/remote/replySchemas'
import { ID_PATTERN, listOf, matching } from '../core/checks'
import { callCatalogue } from '../core/functionsClient'
import { companionLocale } from '../core/locale'
import { validateMascot, validateReactionMessages, type Mascot } from './mascotRecord'

const MASCOTS_PATH = '/zuzo/_mascots'
const MAX_MASCOTS = 100

export async function fetchMascot(id: string, locale = companionLocale()): Promise<Mascot> {
  const path = `${MASCOTS_PATH}/${encodeURIComponent(id)}`
  const reply = await callCatalogue(path, anyRecord, { query: { locale } })
  // The requested id goes along, so a reply that carries another mascot's record is refused.
  return validateMascot(reply.mascot, id, reply.reactionMessages)
}

/** A mascot that fails is left out; the catalogue fails only when none is left. */
export async function fetchMascotCatalogue(locale = companionLocale()) {
  const list = await callCatalogue(MASCOTS_PATH, anyRecord, { query: { locale } })
  const listed = listOf(list.mascotIds).flatMap((id) => matching(id, ID_PATTERN) ?? [])
  // Repeats go before the cut, so they take up none of the hundred places.
  const ids = [...new Set(listed)].slice(0, MAX_MASCOTS)
  if (ids.length === 0 || !validateReactionMessages(list.reactionMessages)) {
    throw new Error('invalid_mascot_list')
  }
  // A failed fetch becomes an empty array, which flat() drops, so one bad mascot does not reject
  // the whole Promise.all.
  const answers = await Promise.all(ids.map((id) => fetchMascot(id, locale).catch(() => [])))
  const mascots = answers.flat()
  // When the named default is missing or failed to load, the first mascot that did load stands in.
  const byDefault = mascots.find(({ id }) => id === list.defaultMascotId) ?? mascots[0]
  if (!byDefault) throw new Error('invalid_mascot_catalog')
  return { mascots, defaultId: byDefault.id }
}
