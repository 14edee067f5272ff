/*
 * Holds ten sample entries written relative to today, and turns them into seed entries with real
 * dates and painted pictures. A sample's ago and time become a timestamp in the computer's zone,
 * its scenes become files in the given folder, and the remaining fields pass through untouched.
 * The result keeps the order of the samples, though the pictures are painted side by side.
 */
import { ActivityCode, SentimentValue } from '@shared/journal/enums'
import { DateTime } from 'luxon'
import type { SeedEntry } from '.'
import { paintLandscape, type Scene } from './landscapes'

const { EXCITED, HAPPY, NEUTRAL, SAD } = SentimentValue
const { BIKING, EATING, WALKING, FLYING } = ActivityCode

/**
 * Gives an object to be spread into a sample, so that address and location go in together.
 */
const at = (address: string, lat: number, lng: number) => ({ address, location: { lat, lng } })
const weather = (icon: string, degreeC: number, description: string) => ({
  weather: { id: 1, icon, degreeC, description },
})

const HOME = at('Ljubljana', 46.05, 14.51)

/**
 * A seed entry without date and media, which are worked out from ago, time and scenes when the
 * journal is built.
 */
interface Sample extends Omit<SeedEntry, 'date' | 'media'> {
  ago: { days?: number; months?: number; years?: number }
  time: string
  scenes?: Scene[]
}

const SAMPLES: Sample[] = [
  {
    ago: {},
    time: '07:40',
    text: `<h2>First light on the lake</h2><p>We left the cabin in the dark and had the whole shore to ourselves. For ten minutes the water was so still that the mountains <em>hung upside down</em> in it, and neither of us said a word.</p><blockquote><p>Get up for it. You never regret getting up for it.</p></blockquote><p>Coffee from the flask, then the long way back through the larches.</p>`,
    ...at('Lake Bohinj', 46.28, 13.86),
    ...weather('01d', 4, 'Clear sky'),
    sentiment: EXCITED,
    activity: WALKING,
    tags: ['hiking', 'weekend'],
    favourite: true,
    scenes: ['dawn', 'alps', 'forest'],
  },
  {
    ago: { days: 1 },
    time: '20:15',
    text: '<h2>Grandmother’s walnut roll</h2><p>Third attempt, and at last it held together. The secret was not in the recipe: she lets the dough rest for as long as a phone call to her sister.</p>',
    ...HOME,
    ...weather('13n', -1, 'Light snow'),
    sentiment: HAPPY,
    activity: EATING,
    tags: ['family'],
  },
  {
    ago: { days: 1 },
    time: '16:30',
    text: '<p>Cycled up to the ridge after work and caught the last of the sun. Legs like jelly, head completely clear.</p>',
    ...at('Šmarna Gora', 46.13, 14.46),
    ...weather('02d', 6, 'Few clouds'),
    sentiment: HAPPY,
    activity: BIKING,
    scenes: ['dusk'],
  },
  {
    ago: { days: 3 },
    time: '22:05',
    type: 'markdown',
    text: '## Three good things\n\n- The library had the book after all\n- Lunch with **Mira**\n- An hour with no screen',
    sentiment: NEUTRAL,
    tags: ['gratitude'],
  },
  {
    ago: { days: 6 },
    time: '23:10',
    text: '<h2>Counting meteors</h2><p>Eleven, if the one Tomaž claims to have seen counts.</p>',
    ...at('Lake Bled', 46.36, 14.09),
    sentiment: EXCITED,
    tags: ['weekend'],
    scenes: ['night'],
  },
  {
    ago: { days: 9 },
    time: '18:00',
    text: '<p>A long, grey day of meetings. Writing it down so that I can leave it here.</p>',
    ...HOME,
    ...weather('10d', 7, 'Rain'),
    sentiment: SAD,
    tags: ['work'],
  },
  {
    ago: { days: 13 },
    time: '11:20',
    text: '<h2>Above the fog</h2><p>The valley disappeared at the second hairpin.</p>',
    ...at('Dolomites', 46.54, 11.9),
    sentiment: HAPPY,
    tags: ['hiking', 'travel'],
    scenes: ['alps', 'dusk'],
  },
  {
    ago: { days: 18 },
    time: '09:00',
    text: '<h2>Window seat</h2><p>Lisbon by lunchtime, with one bag and no plan.</p>',
    ...at('Lisbon', 38.72, -9.14),
    activity: FLYING,
    tags: ['travel'],
  },
  {
    ago: { months: 1 },
    time: '15:45',
    text: '<h2>The quiet forest</h2><p>Moss on everything. We walked for four hours and met one dog.</p>',
    ...at('Bergen', 60.39, 5.32),
    sentiment: HAPPY,
    tags: ['hiking', 'travel'],
    scenes: ['dusk', 'forest'],
  },
  {
    ago: { years: 2 },
    time: '17:50',
    text: '<h2>Sand in everything</h2><p>The dunes turned from gold to red in the time it took to make tea.</p>',
    ...at('Merzouga', 31.1, -4.01),
    sentiment: EXCITED,
    tags: ['travel'],
    favourite: true,
    scenes: ['dunes'],
  },
]

/** A believable journal that ends today. Its pictures are painted into the folder. */
export function sampleJournal(folder: string): Promise<SeedEntry[]> {
  // Ten picture seeds are set aside per sample: the first uses 1 to 3, the third 21, the seventh
  // 61 and 62. As the seed is part of the file name, the two alps pictures become alps-2 and
  // alps-61 and do not overwrite each other. An eleventh scene would run into the next sample's
  // seeds.
  return Promise.all(
    SAMPLES.map(async ({ ago, time, scenes, ...fields }, index) => {
      // A time without a date reads as today in the local zone. Luxon subtracts months by the
      // calendar, so one month before March 31 is the last day of February, at the same time of
      // day.
      const date = DateTime.fromISO(time).minus(ago)
      const pictures = scenes?.map((scene, at) =>
        paintLandscape(folder, scene, index * 10 + at + 1),
      )
      // Stays undefined when there are no scenes, because the saving code takes any array, even an
      // empty one, as files to attach.
      const media = pictures && (await Promise.all(pictures))
      // The zone goes along with the timestamp, so that 07:40 stays 07:40 and is not read in the
      // default UTC.
      return { ...fields, media, date: date.toMillis(), timezone: date.zoneName }
    }),
  )
}
