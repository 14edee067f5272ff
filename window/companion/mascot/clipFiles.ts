/*
 * Builds the addresses of a mascot's clips and still images, choosing size by the connection and
 * format by the browser engine. Both choices are default arguments, so a caller can set them
 * itself. A name that is no clip of the mascot gives an empty address instead of a broken one.
 */
import { isClipOf, isTalkClip, type Mascot } from './mascotRecord'

interface Connection {
  saveData?: boolean
  effectiveType?: string
}

function wantsReducedFiles(): boolean {
  // Not every browser has `navigator.connection`; without it the full files are used.
  const { saveData, effectiveType = '' } =
    (navigator as { connection?: Connection }).connection ?? {}
  return !!saveData || ['slow-2g', '2g', '3g'].includes(effectiveType)
}

/** Apple's web engine shows transparency only in HEVC. */
function isAppleEngine(): boolean {
  const { userAgent, maxTouchPoints, vendor } = navigator
  if (/iPad|iPhone|iPod/.test(userAgent)) return true
  const isSafari = userAgent.includes('Safari') && vendor === 'Apple Computer, Inc.'
  // An iPad can present itself as a Macintosh, and its touch points give it away. The vendor is
  // needed because other browsers also have "Safari" in their user agent.
  return userAgent.includes('Macintosh') && (maxTouchPoints > 1 || isSafari)
}

function addressOf(mascot: Mascot, clip: string, ending: string): string {
  return isClipOf(mascot, clip) ? `${mascot.assetBase}/${mascot.animations[clip]}${ending}` : ''
}

export function mascotClipSource(
  mascot: Mascot,
  clip: string,
  reduced = wantsReducedFiles(),
  apple = isAppleEngine(),
) {
  return {
    src: addressOf(mascot, clip, `${reduced ? '.min' : ''}.alpha.${apple ? 'mov' : 'webm'}`),
    type: apple ? 'video/quicktime; codecs="hvc1"' : 'video/webm; codecs="vp9"',
  }
}

/** The files to try in turn: the preferred one, the full one of its kind, the full WebM. */
export function clipSourcesToTry(
  mascot: Mascot,
  clip: string,
  reduced = wantsReducedFiles(),
  apple = isAppleEngine(),
): string[] {
  const sources = [
    mascotClipSource(mascot, clip, reduced, apple),
    mascotClipSource(mascot, clip, false, apple),
    mascotClipSource(mascot, clip, false, false),
  ]
  // Equal addresses are tried once: full files outside Apple's engine make all three the same,
  // while reduced files there leave two.
  return [...new Set(sources.map(({ src }) => src))]
}

/** Talk clips have no still image of their own. */
export function mascotClipPoster(mascot: Mascot, clip?: string): string {
  return addressOf(
    mascot,
    clip && !isTalkClip(mascot, clip) ? clip : mascot.playback.poster,
    '.png',
  )
}
