/*
 * Gives the journal tests a database in memory, a media store on a simulated host, and entry
 * inputs to save. The host's answers depend on the fields of the request, and what it does is
 * collected in two arrays that the tests read afterwards.
 */
import 'fake-indexeddb/auto'
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb'
import { Dexie } from 'dexie'
import { JournalDatabase } from '../database'
import { createMediaStore } from '../mediaStore'
import type { EntryInput } from '../records'

/** An empty database, and a host that keeps a log and cannot move a file with "lost" in its name. */
export function emptyJournal() {
  // Must run before the database is constructed, because Dexie takes its IndexedDB from here at
  // that moment. A new factory for each call keeps the rows of one test out of the next.
  Object.assign(Dexie.dependencies, { indexedDB: new IDBFactory(), IDBKeyRange })
  const requests: string[] = []
  const failedMoves: string[] = []
  const files = createMediaStore(
    async (verb, json) => {
      const { prefixes, name, nameStart, newPath } = JSON.parse(json)
      if (nameStart) return prefixes.at(-1) === 'small' ? `${nameStart}webp` : undefined
      if (newPath?.includes('lost')) throw new Error('No such file')
      // Reached only by requests that did not throw, so a failed move leaves no entry in this log.
      requests.push(`${verb} ${prefixes.join('/')}/${name}`)
      return true
    },
    { onMoveFailed: (path) => failedMoves.push(path) },
  )
  return { db: new JournalDatabase(), files, requests, failedMoves }
}

export function input(fields: Partial<EntryInput> = {}): EntryInput {
  // Late evening in UTC is already 08:30 on 2 March in Tokyo, so a day taken in the wrong time
  // zone shows.
  const entryDate = new Date('2024-03-01T23:30:00Z')
  return { text: '<p>Hello</p>', type: 'html', entryDate, tags: [], ...fields }
}

export const FULL_INPUT = input({
  timezone: 'Asia/Tokyo',
  address: 'Kyoto',
  location: { lat: 35, lng: 135.7 },
  activity: 3,
  sentiment: 1.25,
  music: { artist: 'Artist', title: 'Song' },
  weather: { id: 500, description: 'Rain', icon: '10d', place: 'Gion', degreeC: -2 },
  tags: ['Work', 'trip', 'work'],
})

export const ZERO_INPUT = input({ location: { lat: 0, lng: 0 }, weather: { id: 0, degreeC: 0 } })
