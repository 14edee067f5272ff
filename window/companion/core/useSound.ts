import { onScopeDispose } from 'vue'

/** A short sound that is loaded now and released with the page. */
export function useSound(address: string) {
  const audio = new Audio(address)
  let priming: Promise<boolean> | undefined
  let released = false

  async function start(muted: boolean): Promise<boolean> {
    if (released) return false
    audio.muted = muted
    audio.currentTime = 0
    return audio.play().then(
      () => true,
      () => false,
    )
  }

  /** Call it within a user's gesture: a web view may refuse a sound that was never played in one. */
  async function prime(): Promise<void> {
    priming ??= start(true).finally(() => audio.pause())
    if (!(await priming)) priming = undefined
  }

  /** Answers whether it was allowed to play. */
  async function play(): Promise<boolean> {
    await priming
    const played = await start(false)
    if (!played) priming = undefined
    return played
  }

  /** Settles when the sound is over, or at once when it cannot be played. */
  async function playToEnd(): Promise<void> {
    if (await play()) await new Promise((resolve) => (audio.onended = audio.onerror = resolve))
  }

  onScopeDispose(() => {
    released = true
    audio.removeAttribute('src')
    audio.load()
  })

  return { prime, play, playToEnd }
}
