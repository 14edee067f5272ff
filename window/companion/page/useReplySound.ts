import { useEventListener } from '@vueuse/core'
import { useSound } from '../core/useSound'

/** A reply comes without a gesture of the user, so any earlier gesture unlocks its sound. */
export function useReplySound() {
  const sound = useSound('/companion/sounds/reply.ogg')
  useEventListener(['pointerdown', 'keydown'], sound.prime, { capture: true })
  return sound
}
