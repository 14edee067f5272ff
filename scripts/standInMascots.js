// Renders the two mascots that the stand-in services offer into e2e/standins/companion/mascots.
// The results are committed; run this again after changing a pose.
import { execFileSync } from 'node:child_process'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import sharp from 'sharp'

const FRAME_RATE = 12
/**
 * Two seconds, 24 frames.
 */
const FRAMES = 2 * FRAME_RATE
const INK = '#3b2f2f'
const target = join(import.meta.dirname, '../e2e/standins/companion/mascots')

const disc = (x, y, r, fill) => `<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}"/>`
const oval = (x, y, rx, ry, fill) =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${fill}"/>`
const line = (path, width, colour) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}"/>`
const moved = (transform, shapes) => `<g transform="${transform}">${shapes}</g>`
/**
 * Flips about x = 0, so the animals must be drawn centred on that line.
 */
const mirrored = (shapes) => shapes + moved('scale(-1 1)', shapes)

const ANIMALS = {
  bear: {
    colours: { coat: '#c68f5e', limb: '#b07a4b', skin: '#f6e0c3', scarf: '#2f8f9d' },
    // Later shapes cover earlier ones: the ears come first, so that the head hides their inner
    // edge.
    head: ({ coat, skin }) =>
      mirrored(disc(38, -58, 18, coat) + disc(39, -59, 9, skin)) +
      oval(0, -21, 54, 46, coat) +
      oval(0, -4, 20, 16, skin),
  },
  sheep: {
    colours: { coat: '#f4ead6', limb: '#e2bfa2', skin: '#f7d9be', scarf: '#ff8a76' },
    // Eleven curls stand evenly on an ellipse around (0, -24), the first at the top, (0, -60). The
    // face then covers their inner parts, and three more curls fall over its upper edge.
    head: ({ coat, limb, skin }) =>
      Array.from({ length: 11 }, (_, curl) => (curl / 11) * 2 * Math.PI)
        .map((angle) => disc(Math.sin(angle) * 43, -24 - Math.cos(angle) * 36, 17, coat))
        .join('') +
      mirrored(moved('rotate(22 54 -24)', oval(54, -24, 19, 10, limb))) +
      oval(0, -18, 42, 37, skin) +
      [-21, 0, 21].map((x) => disc(x, -54, 16, coat)).join(''),
  },
}

// A pose by the share of the clip that has passed. Each begins and ends at rest, so any can follow.
const swell = (time, times = 1) => Math.sin(Math.PI * time * times) ** 2
/**
 * Cutting three times the swell off at 1 makes a plateau: 0.29 at a time of 0.1, and 1 from about
 * 0.2 to 0.8.
 */
const hold = (time) => Math.min(1, 3 * swell(time))
const CLIPS = {
  rest: (time) => ({ nod: 2 * swell(time) }),
  // A plain sine, unlike a swell, goes to both sides: 7 degrees one way, then 7 the other.
  look: (time) => ({
    tilt: 7 * Math.sin(2 * Math.PI * time),
    gaze: 4 * Math.sin(2 * Math.PI * time),
  }),
  // While held, the arm swings between 80 and 110 degrees; `hold` brings it up from rest and back.
  wave: (time) => ({ right: hold(time) * (80 + 30 * swell(time, 4)), tilt: -5 * hold(time) }),
  think: (time) => ({ tilt: 9 * hold(time), gaze: 4 * hold(time), left: -70 * hold(time) }),
  cheer: (time) => ({ left: 100 * hold(time), right: 100 * hold(time), hop: 10 * swell(time, 2) }),
  talk: (time) => ({ mouth: 6 * swell(time, 6), nod: 2 * swell(time, 3), right: 25 * swell(time) }),
}

/**
 * Whatever a pose leaves out is 0, so `{}` is the animal at rest. Angles are in degrees, the rest
 * in units of the view box.
 */
function draw({ colours, head }, pose) {
  const { nod = 0, tilt = 0, gaze = 0, left = 0, right = 0, hop = 0, mouth = 0 } = pose
  const { coat, limb, skin, scarf } = colours
  // Turns about the shoulder at (33, 34). A positive angle lifts the arm outwards, a negative one
  // brings it across the body.
  const arm = (raised) => moved(`rotate(${-raised} 33 34)`, line('m33 34 14 28', 23, limb))
  const eye = (x) => disc(x + gaze, -23, 5, INK) + disc(x + gaze + 1.5, -25, 1.6, '#fff')
  // The mouth's height is its opening, and SVG does not draw an oval of height 0, so a closed
  // mouth leaves only the line.
  const face = [
    head(colours),
    eye(-20) + eye(20),
    mirrored(oval(31, -8, 7, 5, '#ff8a768c')),
    oval(0, 1 + mouth / 2, 5.5, mouth, '#a5483f'),
    mirrored(line('M0-8v4q4 7 9 1', 2.4, INK)),
    oval(0, -11, 6, 4.2, INK),
  ]
  // Painted from back to front: the scarf covers the shoulders, and the head, which tilts about
  // the neck at (0, 15), covers the scarf.
  const body = [
    mirrored(oval(22, 90, 18, 12, limb)),
    oval(0, 52, 43, 42, coat) + oval(0, 62, 25, 24, skin),
    arm(right) + moved('scale(-1 1)', arm(left)),
    `<path d="M-35 14q35 14 70 0l2 15q-11 7-23 9l5 19-15 3-4-21q-21 0-37-10Z" fill="${scarf}"/>`,
    moved(`translate(0 ${nod}) rotate(${tilt} 0 15)`, face.join('')),
  ]
  const frame = 'width="480" height="480" viewBox="-130 -140 260 260" stroke-linecap="round"'
  // SVG's y axis points down, so a hop upwards is negative.
  const shapes = moved(`translate(0 ${-hop})`, body.join(''))
  return sharp(Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" ${frame}>${shapes}</svg>`))
}

for (const [name, animal] of Object.entries(ANIMALS)) {
  const folder = join(target, name)
  await mkdir(folder, { recursive: true })
  // Each clip starts from this same pose, so replacing the poster by a clip shows no jump.
  await draw(animal, {}).png({ palette: true }).toFile(join(folder, 'poster.png'))
  for (const [clip, poseAt] of Object.entries(CLIPS)) {
    // The time stops at 23/24, because 1 would repeat the first frame when the clip loops.
    const frames = Array.from({ length: FRAMES }, (_, frame) =>
      draw(animal, poseAt(frame / FRAMES))
        .png()
        .toBuffer(),
    )
    const input = Buffer.concat(await Promise.all(frames))
    // The split also removes the line break in this text. The path is added afterwards, so a
    // folder with a space in its name stays one argument.
    const flags = `-y -v error -f image2pipe -framerate ${FRAME_RATE} -i - -c:v libvpx-vp9
      -pix_fmt yuva420p -crf 40 -b:v 0 -cpu-used 4`
    execFileSync(ffmpeg.path, [...flags.split(/\s+/), join(folder, `${clip}.alpha.webm`)], {
      input,
    })
  }
}
