/*
 * Keeps one player for each clip's video element and starts, stops and disposes of them. The
 * elements are registered from outside; `clipPlayer` makes a player on first use, and the other
 * methods work on those already made. Only the greeting may be heard, so a refused start of it is
 * made up for at the next gesture.
 */
import { clipSourcesToTry, mascotClipPoster } from '../mascot/clipFiles'
import { isClipOf, type Mascot } from '../mascot/mascotRecord'
import { createAlphaVideoPlayer, type ClipPlayer, type LoadingPolicy } from './alphaVideoPlayer'

/**
 * Functions rather than values, so that each call sees the present state.
 */
interface Dependencies {
  mascot: () => Mascot | undefined
  thinking: () => boolean
  muted: () => boolean
  isCurrent: (clip: string) => boolean
  onTimeUpdate: (clip: string, player: ClipPlayer) => void
  onEnded: (clip: string) => void
}

/** The stage's video elements, and their players, each made when it is first needed. */
export function createClipPlayers(dependencies: Dependencies) {
  const { mascot, thinking, muted, isCurrent } = dependencies
  const elements = new Map<string, HTMLVideoElement>()
  const made = new Map<string, ClipPlayer>()
  let gestureWait: AbortController | undefined

  const greeting = () => mascot()?.playback.initial ?? ''
  // Depends on the moment: the think clip stops looping once the thinking is over.
  const loops = (clip: string) => thinking() && clip === mascot()?.playback.think
  const isSilent = (clip: string) => clip !== greeting() || muted()

  function clipPlayer(clip: string, preload: LoadingPolicy = 'auto'): ClipPlayer | undefined {
    const existing = made.get(clip)
    // A player made with `metadata` is upgraded as soon as someone asks for it without a policy.
    if (existing && preload === 'auto') existing.loadInFull()
    const element = elements.get(clip)
    const owner = mascot()
    if (existing || !element || !owner || !isClipOf(owner, clip)) return existing
    const player = createAlphaVideoPlayer(element, {
      sources: clipSourcesToTry(owner, clip),
      poster: mascotClipPoster(owner, clip),
      preload,
      muted: isSilent(clip),
    })
    player.on('timeupdate', () => dependencies.onTimeUpdate(clip, player))
    player.on('ended', () => dependencies.onEnded(clip))
    made.set(clip, player)
    return player
  }

  /** Sound is allowed only after the user has done something. */
  function awaitGestureForGreeting() {
    // Drops the listeners of an earlier wait, so that one gesture does not restart the greeting
    // twice.
    gestureWait?.abort()
    gestureWait = new AbortController()
    const start = () => {
      gestureWait?.abort()
      // By the time of the gesture another clip may be playing, which must not be disturbed.
      if (isCurrent(greeting())) restartClip(greeting())
    }
    for (const event of ['pointerdown', 'keydown']) {
      window.addEventListener(event, start, { capture: true, signal: gestureWait.signal })
    }
  }

  function playClip(clip: string, playbackRate = 1) {
    const player = clipPlayer(clip)
    if (!player) return
    // Set at each start, since the element may still carry the doubled rate or the loop of its
    // last use.
    Object.assign(player.el, { playbackRate, loop: loops(clip), muted: isSilent(clip) })
    void player.play().then((allowed) => {
      // The answer comes late. The player may have been disposed of by then, and a new one made
      // for the same clip.
      if (clip !== greeting() || made.get(clip) !== player) return
      if (allowed) gestureWait?.abort()
      else awaitGestureForGreeting()
    })
  }

  function restartClip(clip: string) {
    // Not awaited, but the position is already reset when `playClip` runs, because `rewind` does
    // that before its first await.
    void made.get(clip)?.rewind()
    playClip(clip)
  }

  function stopAll(except?: string) {
    for (const [clip, player] of made) {
      if (clip === except) continue
      player.pause()
      // Leaves the clip at its first frame, ready for its next turn.
      void player.rewind()
    }
  }

  // The other clips are silent anyway.
  function followMuting() {
    const player = made.get(greeting())
    if (player) player.el.muted = muted()
  }

  function disposeAll() {
    gestureWait?.abort()
    for (const player of made.values()) player.dispose()
    // The elements stay registered, so new players can be made for them.
    made.clear()
  }

  return {
    elements,
    existing: (clip: string) => made.get(clip),
    loops,
    clipPlayer,
    playClip,
    restartClip,
    stopAll,
    followMuting,
    disposeAll,
  }
}

export type ClipPlayers = ReturnType<typeof createClipPlayers>
