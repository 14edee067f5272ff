/*
 * Draws landscapes as SVG from a scene's colours and a seed, and renders them to picture files
 * with sharp. The ridges and the sun take their numbers from one seeded sequence, so the same
 * scene and seed give the same drawing, and a change in how many numbers one step draws alters
 * what follows it.
 */
import { join } from 'node:path'
import sharp from 'sharp'

const WIDTH = 1200
const HEIGHT = 800
const RIDGES = 5

const SCENES = {
  dawn: { sky: '#5b6fb5', haze: '#ffc9a3', sun: '#fff4d6', ground: '#26234d', lake: true },
  alps: { sky: '#3f93dd', haze: '#dcf0fa', sun: '#ffffff', ground: '#123c44', lake: true },
  forest: { sky: '#8ec5b6', haze: '#f3f2cf', sun: '#fffdf0', ground: '#0f3324', lake: false },
  dunes: { sky: '#e8775a', haze: '#ffdf9e', sun: '#fff8e1', ground: '#6b2420', lake: false },
  night: { sky: '#0b1236', haze: '#5568b0', sun: '#f3f5ff', ground: '#070a1f', lake: true },
  dusk: { sky: '#5a3487', haze: '#ff9d8a', sun: '#ffe6b3', ground: '#23123a', lake: true },
}
export type Scene = keyof typeof SCENES

/** The same numbers between 0 and 1 for the same seed. */
export function seededRandom(seed: number): () => number {
  // A state of 0 would stay 0 for good, so seed 0 starts from 1. Seeds should not be negative, as
  // % keeps the sign.
  let state = (seed * 2_654_435_761) % 2_147_483_647 || 1
  return () => (state = (state * 48_271) % 2_147_483_647) / 2_147_483_647
}

/** Heights by midpoint displacement. */
function ridgeLine(random: () => number, level: number, roughness: number): number[] {
  const jitter = (reach: number) => (random() - 0.5) * reach
  let heights = [0, 0, 0, 0].map(() => level + jitter(roughness))
  // Each round puts a midpoint between neighbours and halves the jitter: 4 heights become 7, 13,
  // 25, 49, 97 and at last 193, where the loop ends.
  for (let reach = roughness; heights.length < 150; reach *= 0.5) {
    heights = heights.flatMap((height, at, all) => {
      const next = all[at + 1]
      return next === undefined ? height : [height, (height + next) / 2 + jitter(reach)]
    })
  }
  return heights
}

export function landscapeDrawing(scene: Scene, seed: number): string {
  const { sky, haze, sun, ground, lake } = SCENES[scene]
  const random = seededRandom(seed)
  const shore = lake ? 560 : HEIGHT
  // Ridges run from far to near. With a lake, their level moves down from y = 308 to about 521,
  // while the roughness falls from 190 to 54. The opaque haze polygon comes first, to cover the
  // ridges behind.
  const ridges = Array.from({ length: RIDGES }, (_, depth) => {
    const heights = ridgeLine(random, shore * (0.55 + depth * 0.095), 190 - depth * 34)
    const points = heights.map(
      (y, at) => `${(at * WIDTH) / (heights.length - 1)},${Math.min(y, shore)}`,
    )
    const outline = `0,${shore} ${points.join(' ')} ${WIDTH},${shore}`
    return `<polygon points="${outline}" fill="${haze}"/>
      <polygon points="${outline}" fill="${sky}" opacity="0.55"/>
      <polygon points="${outline}" fill="${ground}" opacity="${0.1 + depth * 0.22}"/>`
  })
  const disc = `cx="${300 + random() * 600}" cy="${shore * 0.36}"`
  // The reflection maps y to 1.55 × shore − 0.55 × y, which leaves the shore in place: 868 − 308 =
  // 560. Without a lake the shore is 800, so the mirrored land falls below the picture.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}">
    <linearGradient id="sky" x2="0" y2="0.62"><stop stop-color="${sky}"/><stop offset="1" stop-color="${haze}"/></linearGradient>
    <radialGradient id="glow"><stop stop-color="${sun}" stop-opacity="0.7"/><stop offset="1" stop-color="${sun}" stop-opacity="0"/></radialGradient>
    <filter id="ripples"><feGaussianBlur stdDeviation="0 4"/></filter>
    <rect width="100%" height="100%" fill="${sky}"/>
    <g id="land">
      <rect width="100%" height="${shore}" fill="url(#sky)"/>
      <circle ${disc} r="260" fill="url(#glow)"/><circle ${disc} r="44" fill="${sun}"/>
      ${ridges.join('')}
    </g>
    <use href="#land" transform="translate(0 ${shore * 1.55}) scale(1 -0.55)" filter="url(#ripples)" opacity="0.8"/>
  </svg>`
}

/** Paints a landscape into the folder and gives the picture's path. */
export async function paintLandscape(folder: string, scene: Scene, seed = 1, extension = 'jpg') {
  const path = join(folder, `${scene}-${seed}.${extension}`)
  await sharp(Buffer.from(landscapeDrawing(scene, seed))).toFile(path)
  return path
}
