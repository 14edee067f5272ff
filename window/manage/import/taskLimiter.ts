/** Runs at most `limit` tasks at a time, starting them in the order in which they were added. */
export function createTaskLimiter(limit: number) {
  const queue: (() => Promise<void>)[] = []
  let running = 0
  let idle: { promise: Promise<void>; resolve: () => void } | undefined

  const size = () => running + queue.length

  function startNext(): void {
    const task = running < limit ? queue.shift() : undefined
    if (!task) return
    running++
    void task().then(finish)
  }

  function finish(): void {
    running--
    if (size() > 0) return startNext()
    idle?.resolve()
    idle = undefined
  }

  return {
    /** Settles as the task does. */
    add<Result>(task: () => Promise<Result>): Promise<Result> {
      return new Promise((resolve, reject) => {
        queue.push(async () => {
          try {
            resolve(await task())
          } catch (error) {
            reject(error)
          }
        })
        startNext()
      })
    },
    /** Settles when no task is queued or running. */
    done(): Promise<void> {
      if (size() === 0) return Promise.resolve()
      if (!idle) {
        let resolve = () => {}
        const promise = new Promise<void>((settle) => (resolve = settle))
        idle = { promise, resolve }
      }
      return idle.promise
    },
    /** Drops the tasks that have not started; their promises never settle. */
    clear(): void {
      queue.length = 0
    },
    active: () => running,
    size,
  }
}
