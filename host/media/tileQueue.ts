import PQueue from 'p-queue'

/** The window asks for a row of tiles, or for a page that has just opened, within this time. */
const TOGETHER_MS = 100

type Find = () => Promise<string | null>

/**
 * Makes the pictures of the window's tiles, each once. The latest that are asked for come first: a
 * reader would otherwise wait for all that they have scrolled past.
 */
export class TileQueue {
  private readonly queue: PQueue
  private readonly making = new Map<string, Promise<string | null>>()

  constructor(concurrency: number) {
    this.queue = new PQueue({ concurrency })
  }

  async findOrMake(key: string, find: Find, make: Find): Promise<string | null> {
    const priority = Math.floor(performance.now() / TOGETHER_MS)
    // The second look finds what another request made while this one waited for its turn.
    const makeOnce = async () => (await find()) ?? this.share(key, make)
    return (await find()) ?? this.queue.add(makeOnce, { priority })
  }

  /** One that is scrolled back to is asked for again, maybe while it is being made. */
  private share(key: string, make: Find): Promise<string | null> {
    const known = this.making.get(key)
    if (known) return known
    const made = make().finally(() => this.making.delete(key))
    this.making.set(key, made)
    return made
  }
}
