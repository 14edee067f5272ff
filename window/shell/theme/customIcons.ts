/*
 * Draws the app's own icons as inline SVG. Small helpers return path text for basic shapes, which
 * the icon table joins into layers; drawCustomIcon looks a name up and turns each layer into one
 * path element. Joining shapes in one layer cuts the inner out of the outer, while separate layers
 * are painted over each other in order.
 */
import { h, type Component, type VNode } from 'vue'

/** Path data in a 24 × 24 box, alone or after a style text. */
type Layer = string | [style: string, path: string]

// Paths are filled even-odd, so a shape that is appended inside another is cut out of it.
const ellipse = (x: number, y: number, rx: number, ry = rx) =>
  `M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0Z`

/**
 * A bar with half-round ends, placed by its top left corner. The ends count towards the width:
 * bar(5, 6.2, 14, 2.2) has a radius of 1.1 and a straight part of 11.8, and reaches from x 5 to
 * 19. The width must not be less than the height, or the straight part turns negative.
 */
function bar(x: number, y: number, width: number, height: number): string {
  const radius = height / 2
  const end = `a${radius} ${radius} 0 0 1 0`
  const length = width - height
  return `M${x + radius} ${y}h${length}${end} ${height}h${-length}${end} ${-height}Z`
}

/** The logo's two corner brackets, 8 wide and 7 high around a centre. */
const brackets = (x: number, y: number) =>
  `M${x - 2.6} ${y - 3.5}a1.4 1.4 0 0 0-1.4 1.4v2a.8 .8 0 0 0 1.6 0v-1.8h2.2a.8 .8 0 0 0 0-1.6Z` +
  `M${x + 2.6} ${y + 3.5}a1.4 1.4 0 0 0 1.4-1.4v-2a.8 .8 0 0 0-1.6 0v1.8h-2.2a.8 .8 0 0 0 0 1.6Z`

/**
 * Centred on the point given, with arms that reach 3 to each side.
 */
const plus = (x: number, y: number) =>
  `M${x - 0.8} ${y - 0.8}v-1.4a.8 .8 0 0 1 1.6 0v1.4h1.4a.8 .8 0 0 1 0 1.6h-1.4` +
  'v1.4a.8 .8 0 0 1-1.6 0v-1.4h-1.4a.8 .8 0 0 1 0-1.6Z'

/**
 * A head over a half-round body that stands on `feet`. For size 2.9 and feet at 17, the head's
 * centre is at 11.2 and its radius about 1.9, so it ends near 13.1, clear of the body's top at
 * 14.1.
 */
const person = (x: number, feet: number, size: number) =>
  `${ellipse(x, feet - 2 * size, 0.66 * size)}M${x - size} ${feet}a${size} ${size} 0 0 1 ${2 * size} 0Z`

const dot = (x: number, y: number) => ellipse(x, y, 2)

const CLOUD = 'M6.2 20a5.7 5.7 0 0 1-.9-11.3 7 7 0 0 1 13.6 1.4A5 5 0 0 1 18.4 20Z'

/**
 * The upper ray ends at y 4.5 and the disc of radius 5 starts at 7, so the two never overlap and
 * cut each other.
 */
const SUN_RAYS =
  'M11 1.5h2v3h-2ZM11 19.5h2v3h-2ZM1.5 11h3v2h-3ZM19.5 11h3v2h-3Z' +
  'M3.9 5.3l1.4-1.4L7.4 6 6 7.4ZM16.6 18l1.4-1.4 2.1 2.1-1.4 1.4Z' +
  'M18.7 3.9l1.4 1.4L18 7.4 16.6 6ZM6 16.6 7.4 18l-2.1 2.1-1.4-1.4Z'

const CHAIN_LINK =
  'M11 10.3H9.2a3.2 3.2 0 0 0 0 6.4H11v-1.4H9.2a1.8 1.8 0 0 1 0-3.6H11Z' +
  'M13 10.3h1.8a3.2 3.2 0 0 1 0 6.4H13v-1.4h1.8a1.8 1.8 0 0 0 0-3.6H13Z' +
  bar(9, 12.8, 6, 1.4)

/**
 * Nesting alternates between filled and cut out: in `tiktok` the inner square hollows the outer
 * one, and the note within both is filled again. `zedazev` needs several layers because a style
 * applies to a whole path.
 */
const customIconSet: Record<string, Layer[]> = {
  sun: [ellipse(12, 12, 5) + SUN_RAYS],
  ghost: [
    bar(3, 4, 11, 3.5) +
      bar(16, 4, 5, 3.5) +
      bar(3, 10.25, 18, 3.5) +
      bar(3, 16.5, 8, 3.5) +
      bar(13, 16.5, 8, 3.5),
  ],
  tumblr: [
    'M10.5 3H13v4.5h4V11h-4v4.8c0 2 2 2.2 4 1.4v3.2c-4 1.4-8 .4-8-4V11H6.5V8.2c2.4-.8 3.7-2.6 4-5.2Z',
  ],
  addCloud: [CLOUD + plus(17, 15)],
  cloudSync: [CLOUD + brackets(12, 13)],
  sharedCloudSync: [CLOUD + person(12, 17, 2.9) + person(6.4, 17, 2) + person(17.6, 17, 2)],
  securedCloudSync: [
    `M7 9h10a3 3 0 0 1 3 3v7a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3v-7a3 3 0 0 1 3-3Z${brackets(12, 15.5)}`,
    'M7 9.5V7a5 5 0 0 1 10 0v2.5h-2V7a3 3 0 0 0-6 0v2.5Z',
  ],
  timeline: [
    'M6 10h12a3 3 0 0 1 3 3v6a3 3 0 0 1-3 3H6a3 3 0 0 1-3-3v-6a3 3 0 0 1 3-3Z',
    bar(5, 6.2, 14, 2.2),
    bar(7.5, 2.4, 9, 2.2),
  ],
  cloudSyncPlus: [CLOUD + brackets(12, 13), plus(20.8, 4.2)],
  selfCloudSync: [
    bar(2, 15.5, 20, 5.5) + ellipse(18.6, 18.25, 1.1),
    `M7.2 3h9.6a2 2 0 0 1 1.9 1.4L21.6 14H2.4l2.9-9.6A2 2 0 0 1 7.2 3Z${brackets(12, 8.6)}`,
  ],
  twitter: [
    'M3 3h5.5l4.3 5.9L18.2 3h2.2l-6.6 7.2L21.5 21H16l-4.7-6.5L5.4 21H3.2l7.1-7.8ZM6.2 4.6l10.6 14.8h1.5L7.7 4.6Z',
  ],
  medium: [ellipse(7, 12, 6) + ellipse(16.7, 12, 3, 5.6) + ellipse(21.7, 12, 1.1, 5)],
  tiktok: [
    'M6 2h12a4 4 0 0 1 4 4v12a4 4 0 0 1-4 4H6a4 4 0 0 1-4-4V6a4 4 0 0 1 4-4Z' +
      'M6 4a2 2 0 0 0-2 2v12a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V6a2 2 0 0 0-2-2Z' +
      'M12 6h2a3 3 0 0 0 3 3v2a5 5 0 0 1-3-1v4.5a3.5 3.5 0 1 1-3.5-3.5v2a1.5 1.5 0 1 0 1.5 1.5Z',
  ],
  zedazev: [
    [' ', dot(6, 6) + dot(12, 6) + dot(6, 12) + dot(18, 12) + dot(12, 18) + dot(18, 18)],
    ['opacity: 0.4', dot(12, 12)],
    ['opacity: 0.6', dot(18, 6)],
    ['opacity: 0.6', dot(6, 18)],
  ],
  webLink: [CLOUD + CHAIN_LINK],
}

function drawLayer(layer: Layer): VNode {
  return h('path', typeof layer === 'string' ? { d: layer } : { style: layer[0], d: layer[1] })
}

/** Draws `custom:<name>`; a name outside the set gives an empty box. */
export function drawCustomIcon(name: string, tag: string | Component): VNode {
  // The paths inherit the fill rule from here. Under SVG's default, nonzero, a cut-out would
  // depend on the direction in which its path runs.
  const attributes = { class: 'v-icon__svg', viewBox: '0 0 24 24', 'fill-rule': 'evenodd' }
  return h(tag, [h('svg', attributes, customIconSet[name]?.map(drawLayer))])
}
