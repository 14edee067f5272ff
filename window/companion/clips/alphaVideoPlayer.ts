export type LoadingPolicy = 'metadata' | 'auto'

interface Options {
  /** Tried in turn. */
  sources: string[]
  poster: string
  preload: LoadingPolicy
  muted: boolean
}

const STILL_IMAGE_MS = 2000
const OUT_OF_SOURCES = 'outofsources'

export const displayFrames = async (count: number) => {
  while (count-- > 0) await new Promise(requestAnimationFrame)
}

/**
 * One clip in one video element. When none of its files can be played, its still image stands in
 * and "ends" after a while, so that a greeting or a spoken reply never waits for it in vain.
 */
export function createAlphaVideoPlayer(el: HTMLVideoElement, { sources, ...settings }: Options) {
  const lifetime = new AbortController()
  const untried = [...sources]
  let still: { ended: boolean; timer?: number } | undefined
  let shouldPlay = false

  function on(event: string, handler: () => void, signal = lifetime.signal) {
    el.addEventListener(event, handler, { signal })
  }

  /** The first of these events; it never comes once the player is disposed. */
  function next(...events: string[]): Promise<void> {
    const heard = new AbortController()
    const signal = AbortSignal.any([heard.signal, lifetime.signal])
    return new Promise<void>((resolve) => {
      for (const event of events) on(event, resolve, signal)
    }).then(() => heard.abort())
  }

  function showStillImage(shown: NonNullable<typeof still>) {
    clearTimeout(shown.timer)
    shown.ended = false
    shown.timer = window.setTimeout(() => {
      if (el.loop) return showStillImage(shown)
      shown.ended = true
      el.dispatchEvent(new Event('ended'))
    }, STILL_IMAGE_MS)
  }

  /** Answers false when the web view wants a gesture of the user first. */
  async function play(): Promise<boolean> {
    shouldPlay = true
    try {
      if (still) showStillImage(still)
      else await el.play()
      return true
    } catch (error) {
      return !(error instanceof DOMException && error.name === 'NotAllowedError')
    }
  }

  function pause() {
    shouldPlay = false
    clearTimeout(still?.timer)
    el.pause()
  }

  function unload() {
    el.removeAttribute('src')
    el.load()
  }

  function tryNextSource() {
    const source = untried.shift()
    if (source) {
      el.src = source
    } else {
      still = { ended: false }
      unload()
      el.dispatchEvent(new Event(OUT_OF_SOURCES))
    }
    if (shouldPlay) void play()
  }

  /** Settles when the first frame is in place. */
  async function rewind() {
    if (still) return void (still.ended = false)
    const isFarIn = el.currentTime > 0.05 || el.ended
    if (el.currentTime > 0) el.currentTime = 0
    if (isFarIn) await next('seeked', 'emptied')
  }

  async function playable() {
    if (!still && el.readyState < el.HAVE_CURRENT_DATA) await next('canplay', OUT_OF_SOURCES)
  }

  async function frameReady() {
    if (!still) {
      const presented = new Promise((resolve) => el.requestVideoFrameCallback(resolve))
      await Promise.race([presented, next('timeupdate', OUT_OF_SOURCES).then(moved)])
    }
    await displayFrames(2)
  }

  /** Settles once the clip plays. The browser may report no frame of a covered layer. */
  async function moved() {
    while (!still && el.currentTime === 0) await next('timeupdate', OUT_OF_SOURCES)
  }

  function loadInFull() {
    if (el.preload === 'auto') return
    el.preload = 'auto'
    if (!still) el.load()
  }

  function dispose() {
    lifetime.abort()
    pause()
    unload()
  }

  Object.assign(el, settings)
  on('error', tryNextSource)
  tryNextSource()

  const ended = () => still?.ended ?? el.ended
  return { el, on, next, play, pause, rewind, playable, frameReady, ended, loadInFull, dispose }
}

export type ClipPlayer = ReturnType<typeof createAlphaVideoPlayer>
