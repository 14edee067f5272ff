/*
 * Serves the mascots and their clips, the books with drawn covers, and a generated sound for
 * spoken replies. The constructor registers all the routes; afterwards `voice` only builds the
 * address that the sound route answers. A user's choice of books is handed to the `saveBooks`
 * callback and not kept here.
 */
import { join } from 'node:path'
import { fileResponse } from '@host/media/fileResponse'
import { bytesResponse, ok, refuse } from '../frame/exchange'
import type { StandInServer } from '../frame/server'
import { FUNCTIONS_PREFIX, type FunctionsService } from '../functionsService'
import type { User } from '../users'
import { mascotRecord, REACTION_MESSAGES } from './mascotRecord'

/**
 * The keys are the mascots' ids and also the names of their folders of clips.
 */
const MASCOT_NAMES: Record<string, string> = { bear: 'Tovin', sheep: 'Mirel' }
const MAX_SELECTED_BOOKS = 2
const BOOKS = [
  { id: 'small-hours', title: 'The Small Hours', author: 'Ines Varga', colour: '#35507a' },
  { id: 'slow-rivers', title: 'Slow Rivers', author: 'Tomas Okoro', colour: '#2f8f7d' },
  { id: 'on-enough', title: 'On Enough', author: 'Mira Lindqvist', colour: '#d9735f' },
  { id: 'lantern-year', title: 'A Lantern Year', author: 'Jun Arai', colour: '#7a5a96' },
]

const coverOf = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 80 120">
    <path d="M0 0h80v120H0Z" fill="${colour}"/><circle cx="48" cy="44" r="15" fill="#ffc857"/>
    <path d="M0 84q22-22 42-4t38-6v46H0Z" fill="#fff" opacity=".3"/>
  </svg>`

/** A low hum, as an eight-bit WAV file. */
function hum(seconds: number): Buffer {
  const rate = 8000
  // In unsigned eight-bit sound 128 is silence, so the wave swings gently between 119 and 137.
  // Dividing by 6 gives about 212 cycles a second at this rate.
  const samples = Uint8Array.from({ length: seconds * rate }, (_, at) => 128 + 9 * Math.sin(at / 6))
  // The dots hold the places of the numbers written below: four bytes at 4, twenty at 16 and four
  // at 40.
  const header = Buffer.from('RIFF....WAVEfmt ....................data....')
  header.writeUInt32LE(36 + samples.length, 4)
  // Some entries pack two 16-bit fields, the low half first: PCM with one channel, then one byte
  // per frame with eight bits per sample. The rate appears twice because a second takes as many
  // bytes as samples.
  const format = [16, 0x1_0001, rate, rate, 0x8_0001]
  format.forEach((field, index) => header.writeUInt32LE(field, 16 + 4 * index))
  header.writeUInt32LE(samples.length, 40)
  return Buffer.concat([header, samples])
}

/** The mascots with their clips, the books, and the sounds of spoken replies. */
export class MascotService {
  constructor(
    private readonly server: StandInServer,
    functions: FunctionsService,
    saveBooks: (user: User, books: { id: string }[]) => void,
  ) {
    this.routeMascots()
    this.routeBooks()
    functions.route<{ books: { id: string }[] }>('/zoroz/zedazev/books', (user, { books }) => {
      // Refused before anything is saved; an empty list is accepted.
      if (books.length > MAX_SELECTED_BOOKS) refuse('too_many_books')
      saveBooks(user, books)
      return ok()
    })
    server.route('POST', `${FUNCTIONS_PREFIX}/externalChat/_list`, () =>
      ok({ whatsapp: 'https://chat.example/zuzo' }),
    )
    server.route('GET', /^\/voices\/(\d+)\.wav$/, (_, [seconds]) =>
      bytesResponse(hum(Number(seconds)), 'audio/wav'),
    )
  }

  /** The `voice` of a reply. */
  voice(durationSeconds: number) {
    // Takes whole seconds, because the sound route matches digits only.
    return { url: `${this.server.origin}/voices/${durationSeconds}.wav`, durationSeconds }
  }

  private routeMascots(): void {
    const { server } = this
    const list = `${FUNCTIONS_PREFIX}/zuzo/_mascots`
    server.route('GET', list, () => ({
      mascotIds: Object.keys(MASCOT_NAMES),
      defaultMascotId: 'bear',
      reactionMessages: REACTION_MESSAGES,
    }))
    // `mascotRecord` accepts whatever id it is given, so the lookup of the name is what turns an
    // unknown mascot into a 404.
    server.route('GET', new RegExp(`^${list}/([^/]+)$`), (_, [id = '']) => ({
      mascot: {
        ...mascotRecord(id, `${server.origin}/mascots/${id}`),
        name: MASCOT_NAMES[id] ?? refuse('mascot_not_found', 404),
      },
      reactionMessages: REACTION_MESSAGES,
    }))
    // Matches names such as `cheer.alpha.webm` and `rest.min.png`. Neither the id nor the clip can
    // contain a dot or a slash.
    const file = /^\/mascots\/(\w+)\/(\w+)(?:\.min)?\.(png|alpha\.webm)$/
    server.route('GET', file, ({ headers }, [id = '', clip, kind]) => {
      // Every still is answered with the one poster, whichever clip is named, and `.min` makes no
      // difference.
      const name = kind === 'png' ? 'poster.png' : `${clip}.alpha.webm`
      return fileResponse(join(import.meta.dirname, 'mascots', id, name), headers.range ?? null)
    })
  }

  private routeBooks(): void {
    const { server } = this
    // The colour goes into the cover and is left out of the book that is served.
    const books = BOOKS.map(({ colour, ...book }) => {
      const path = `/covers/${book.id}.svg`
      server.route('GET', path, () => bytesResponse(Buffer.from(coverOf(colour)), 'image/svg+xml'))
      return { ...book, cover: server.origin + path }
    })
    server.route('GET', `${FUNCTIONS_PREFIX}/zuzo/_books`, () => ({
      books,
      maxSelectedBooks: MAX_SELECTED_BOOKS,
    }))
  }
}
