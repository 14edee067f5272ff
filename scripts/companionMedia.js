// Renders the companion's pictures, its sleeping clip and its sounds into
// window/public/companion. The results are committed; run this again after changing art/companion.
import { execFileSync } from 'node:child_process'
import { mkdir, readdir, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import ffmpeg from '@ffmpeg-installer/ffmpeg'
import sharp from 'sharp'

const FRAME_RATE = 15
/**
 * One breath takes three seconds, 3 × 15 = 45 frames.
 */
const BREATH_FRAMES = 3 * FRAME_RATE
const root = join(import.meta.dirname, '..')
const drawings = join(root, 'art/companion')

/** Each note is its start in seconds and its pitch in hertz. */
const SOUNDS = {
  'send.ogg': { 0: 587, 0.06: 880 },
  'reply.ogg': { 0: 988, 0.09: 784, 0.18: 1175 },
  'totem-tap.ogg': { 0: 523 },
  'totem-insert.ogg': { 0: 392, 0.07: 587, 0.14: 784 },
  'totem-remove.ogg': { 0: 523, 0.08: 349 },
  'plant-water.mp3': { 0.36: 1397, 0.53: 1047, 0.7: 1568, 0.88: 1175, 1.05: 1319, 1.3: 988 },
  'plant-sparkle.mp3': { 0: 1568, 0.06: 2093, 0.12: 2637, 0.18: 3136 },
  'reward-celebration.ogg': { 0: 1047, 0.08: 1319, 0.16: 1568, 0.26: 2093 },
  'daily-reward-celebration.ogg': {
    0: 523,
    0.12: 659,
    0.24: 784,
    0.36: 1047,
    0.6: 784,
    0.72: 1047,
  },
}

async function targetFor(name) {
  const target = join(root, 'window/public/companion', name)
  await mkdir(dirname(target), { recursive: true })
  return target
}

/**
 * Feeds `input` to ffmpeg's standard input, so `options` must read from `-i -`. They are split at
 * white space, so no single option may contain any; the path is added after the split and may. A
 * failing ffmpeg throws and ends the script.
 */
async function encode(name, options, input) {
  const flags = ['-y', '-v', 'error', ...options.split(/\s+/), await targetFor(name)]
  execFileSync(ffmpeg.path, flags, { input })
}

async function renderSleepingClip() {
  const svg = await readFile(join(drawings, 'mascots/bear/sleep.svg'), 'utf8')
  const frames = Array.from({ length: BREATH_FRAMES }, (_, frame) => {
    // Rises from 0 at frame 0 to nearly 1 at frame 22, then falls again. Frame 45 would equal
    // frame 0 and is left out, so the clip loops smoothly.
    const breath = (1 - Math.cos((2 * Math.PI * frame) / BREATH_FRAMES)) / 2
    // Grows by up to 3% about y = 84, which stays in place.
    const swell = `translate(0 84) scale(${1 + breath * 0.03}) translate(0 -84)`
    const nod = `translate(0 ${breath * -2.5}) rotate(${breath * -2})`
    // The drawing must spell `id="body"` and `id="head"` exactly so: without a match, `replace`
    // changes nothing and that part stays still.
    const posed = svg
      .replace('id="body"', `transform="${swell}"`)
      .replace('id="head"', `transform="${nod}"`)
    return sharp(Buffer.from(posed)).png().toBuffer()
  })
  await encode(
    'mascots/bear/sleep.alpha.webm',
    `-f image2pipe -framerate ${FRAME_RATE} -i - -c:v libvpx-vp9 -pix_fmt yuva420p -crf 34 -b:v 0`,
    Buffer.concat(await Promise.all(frames)),
  )
}

async function renderSound(name, notes) {
  const rate = 44_100
  // A sine that reaches full strength within 5 ms, since a sudden start would click, and then
  // decays.
  const chime = (time, pitch) =>
    time < 0
      ? 0
      : Math.min(1, time * 200) * Math.exp(-time * 16) * Math.sin(2 * Math.PI * pitch * time)
  // After 0.4 s a note has faded to e^-6.4, about 0.2%, so the end is not heard as a cut.
  // `send.ogg` lasts 0.06 + 0.4 = 0.46 s.
  const seconds = Math.max(...Object.keys(notes).map(Number)) + 0.4
  // Overlapping notes add up: four at 0.18 reach 0.72 at most, below the full scale of 1.
  const samples = Float32Array.from({ length: rate * seconds }, (_, index) =>
    Object.entries(notes).reduce(
      (sum, [start, pitch]) => sum + 0.18 * chime(index / rate - Number(start), pitch),
      0,
    ),
  )
  const codec = name.endsWith('.mp3') ? 'libmp3lame' : 'libvorbis'
  await encode(`sounds/${name}`, `-f f32le -ar ${rate} -i - -c:a ${codec}`, samples)
}

// The names are relative paths, so the pictures keep the drawings' subfolders.
for (const name of await readdir(drawings, { recursive: true })) {
  if (!name.endsWith('.svg')) continue
  await sharp(join(drawings, name)).toFile(await targetFor(name.replace(/\.svg$/, '.png')))
}
await renderSleepingClip()
for (const [name, notes] of Object.entries(SOUNDS)) await renderSound(name, notes)
