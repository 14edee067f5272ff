// Renders the pictures of sentiments, activities, weather and sync states into window/public/home.
// The results are committed; run this again after changing a drawing in art/home.
import { mkdir, readdir, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import sharp from 'sharp'

const SIZE = 192
const root = join(import.meta.dirname, '..')
const drawings = join(root, 'art/home')
const weather = join(root, 'node_modules/@bybas/weather-icons/production/fill')

/** Where the set's own choice for a code is too faint, repeats another or shows a sun at night. */
const BETTER_WEATHER = {
  '04d.svg': 'all/overcast.svg',
  '04n.svg': 'all/overcast.svg',
  '13n.svg': 'all/partly-cloudy-night-snow.svg',
  '50d.svg': 'all/fog-day.svg',
  '50n.svg': 'all/fog-night.svg',
}

async function render(svg, name) {
  const target = join(root, 'window/public/home', name.replace(/\.svg$/, '.png'))
  await mkdir(dirname(target), { recursive: true })
  await sharp(Buffer.from(svg), { density: 600 }).resize(SIZE).png().toFile(target)
}

/** The set is drawn for dark pages and for motion: crop its margins and tint its white clouds. */
function forLightAndDarkPages(svg) {
  return svg
    .replace('viewBox="0 0 64 64"', 'viewBox="3 3 58 58"')
    .replaceAll('#f3f7fe', '#dbe8fb')
    .replaceAll('#deeafb', '#b4cbee')
    .replaceAll('#e6effc', '#b4cbee')
}

for (const name of await readdir(drawings, { recursive: true })) {
  if (name.endsWith('.svg')) await render(await readFile(join(drawings, name)), name)
}
for (const name of await readdir(join(weather, 'openweathermap'))) {
  const svg = await readFile(
    join(weather, BETTER_WEATHER[name] ?? `openweathermap/${name}`),
    'utf8',
  )
  await render(forLightAndDarkPages(svg), `weather_3d/w${name}`)
}
