/**
 * Supplies the texts shown for reactions and builds a mascot's record, in which `playback` names
 * animations and `animations` names the clip behind each.
 */
export const REACTION_MESSAGES = {
  hug: 'You gave a hug',
  pat: 'You gave a pat',
  like: 'You sent a like',
  food: 'You shared a snack',
  unknown: 'You reacted',
}

/** A mascot as the catalogue gives it. Every clip lasts two seconds. */
export function mascotRecord(id: string, assetBase: string) {
  // A hug plays `happy`, whose clip is `cheer`. Each name used in `playback` needs an entry in
  // `animations`; several may share a clip.
  return {
    id,
    assetBase,
    floor: 0.15,
    animations: {
      hello: 'wave',
      rest: 'rest',
      breathe: 'rest',
      look: 'look',
      think: 'think',
      happy: 'cheer',
      celebrate: 'cheer',
      talk: 'talk',
    },
    playback: {
      initial: 'hello',
      poster: 'rest',
      think: 'think',
      still: ['rest', 'breathe'],
      idle: ['look'],
      reactions: { hug: 'happy', pat: 'happy', like: 'happy', food: 'happy' },
      action: [{ id: 'celebrate', name: 'Celebrate', description: 'Jumps for joy' }],
      talk: [{ mode: 'talk', seconds: 2 }],
    },
    idleSentimentRules: { look: { min: 0 } },
  }
}
