/** Asked after every wait: work that is no longer current ends without a trace. */
export type IsCurrent = () => boolean

/** Tells the latest run of something from the runs before it. */
export function createCounter() {
  let count = 0

  function capture(): IsCurrent {
    const captured = count
    return () => captured === count
  }

  /** Outdates all that was captured so far. */
  function next(): IsCurrent {
    count++
    return capture()
  }

  return { capture, next }
}

/** What the page is talking in: a user's drive, and within it one session of a conversation. */
export function createScope() {
  const drive = createCounter()
  const conversation = createCounter()

  function capture(): IsCurrent {
    const checks = [drive.capture(), conversation.capture()]
    return () => checks.every((isCurrent) => isCurrent())
  }

  return { drive, conversation, capture }
}

export type Scope = ReturnType<typeof createScope>
