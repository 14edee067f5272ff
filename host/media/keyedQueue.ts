import PQueue from 'p-queue'

/** Caps the work that runs at once. Work with the same key takes turns, in order of arrival. */
export class KeyedQueue {
  private readonly queue: PQueue
  private readonly promiseMap = new Map<string, Promise<unknown>>()

  constructor(concurrency: number) {
    this.queue = new PQueue({ concurrency })
  }

  async addQueue<T>(key: string, work: () => Promise<T>): Promise<T> {
    const turn = Promise.allSettled([this.promiseMap.get(key)]).then(() => this.queue.add(work))
    this.promiseMap.set(key, turn)
    try {
      return await turn
    } finally {
      if (this.promiseMap.get(key) === turn) this.promiseMap.delete(key)
    }
  }

  settled(): Promise<void> {
    return this.queue.onIdle()
  }
}
