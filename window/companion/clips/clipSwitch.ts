import { nextTick, ref } from 'vue'
import { createCounter } from '../core/scope'
import { displayFrames } from './alphaVideoPlayer'
import type { ClipPlayers } from './clipPlayers'

interface Listeners {
  onLeft: (clip: string) => void
  onShown: (clip: string) => void
  onSettled: () => void
}

const drawn = () => nextTick().then(() => displayFrames(2))

/** Replaces one clip by the next without an empty frame between them. One switch at a time. */
export function createClipSwitch(players: ClipPlayers, { onLeft, onShown, onSettled }: Listeners) {
  const currentClip = ref('')
  /** Its layer covers the current one's. */
  const incomingClip = ref('')
  const switches = createCounter()
  let underWay: string | undefined

  async function switchToClip(target: string) {
    const left = currentClip.value
    const from = players.existing(left)
    const to = players.clipPlayer(target)
    if (underWay || !from || !to) return
    if (to === from) {
      onLeft(left)
      players.restartClip(target)
      return onShown(target)
    }

    const start = () => {
      players.playClip(target)
      return to.frameReady()
    }
    const steps = [
      to.playable,
      to.rewind,
      // Its first frames are decoded while the present clip plays on.
      start,
      to.pause,
      () => from.ended() || from.next('ended'),
      () => onLeft(left),
      start,
      () => {
        incomingClip.value = target
        return drawn()
      },
      () => {
        currentClip.value = target
        onShown(target)
        return drawn()
      },
    ]
    underWay = target
    const isLatest = switches.next()
    for (const step of steps) {
      await step()
      if (!isLatest()) return
    }
    from.pause()
    void from.rewind()
    abandon()
    onSettled()
  }

  /** Ends the switch that is under way, and answers where it was going. */
  function abandon(): string | undefined {
    const target = underWay
    switches.next()
    underWay = undefined
    incomingClip.value = ''
    return target
  }

  return { currentClip, incomingClip, isUnderWay: () => !!underWay, switchToClip, abandon }
}
