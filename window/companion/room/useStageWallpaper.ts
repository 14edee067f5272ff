/*
 * Chooses the wallpaper by precedence: the built-in one while offline, the default totem while
 * signed out, and otherwise the room's own, or the interim one while the room has none.
 */
import { useOnline } from '@vueuse/core'
import { computed } from 'vue'
import { DEFAULT_WALLPAPER_ID } from '../totems/totem'
import type { Totems } from '../totems/useTotems'
import { BUILT_IN_WALLPAPER, type Wallpaper } from './totemLook'
import type { Room } from './useRoom'

/** The wallpaper behind the whole page, if there is one. */
export function useStageWallpaper(room: Room, totems: Totems, signedOut: () => boolean) {
  const online = useOnline()

  return computed((): Wallpaper | undefined => {
    if (!online.value) return BUILT_IN_WALLPAPER
    if (signedOut()) return totems.find(DEFAULT_WALLPAPER_ID) ?? BUILT_IN_WALLPAPER
    return room.wallpaper?.totem ?? room.interimWallpaper
  })
}
