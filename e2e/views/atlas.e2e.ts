/*
 * Checks the map's pins against the entries behind them: a cluster's count against the list it
 * opens, and pins at the edges of the world against the borders of the map. The pins are links, so
 * the tests read counts and addresses from the page instead of from the drawn canvas. One more
 * test takes WebGL away and expects a message that names it.
 */
import type { Page } from '@playwright/test'
import { expect, ORIGIN, test } from '../harness'
import { canOpenDisplay, openDisplay } from '../harness/display'
import { seedEntries } from './seed'
import { items, openView } from './viewsPage'

const pins = (page: Page) => page.getByRole('link', { name: /^Entries: / })

/** A ring of places around a single one, so that the ring's bounds hold the single one as well. */
const RING = Array.from({ length: 24 }, (_, index) => {
  // Steps of 15 degrees: index 6 gives a right angle and so latitude 54, longitude 10, and index
  // 12 gives latitude 45, longitude -2.
  const angle = (index / 12) * Math.PI
  return { lat: 45 + 9 * Math.sin(angle), lng: 10 + 12 * Math.cos(angle) }
})

test('without a graphics card, a pin opens as many entries as it counts', async ({ launch }) => {
  test.skip(!canOpenDisplay(), 'A window needs Xvfb and xdotool')
  const display = await openDisplay()
  try {
    const { page } = await launch({ env: { DISPLAY: display.name, RIDEVA_HEADLESS: '0' } })
    await seedEntries(
      page,
      [...RING, { lat: 45, lng: 10 }].map((location, index) => ({
        date: `2024-03-${String(index + 1).padStart(2, '0')}`,
        text: `<p>${index}</p>`,
        location,
      })),
    )
    await openView(page, 'Atlas')
    await expect(pins(page).first()).toBeVisible()
    const before = await pins(page).count()
    await pins(page).first().hover()
    await page.mouse.wheel(0, 400)
    // Zooming out draws places together, so fewer pins are left. The pointer rests on a pin to
    // show that the wheel reaches the map from there too.
    await expect.poll(() => pins(page).count(), 'the wheel over a pin').toBeLessThan(before)

    const links = await pins(page).evaluateAll((found) =>
      (found as HTMLAnchorElement[]).map(({ href, ariaLabel }) => [href, ariaLabel] as const),
    )
    const clusters = links.filter(([, name]) => name !== 'Entries: 1')
    expect(clusters.length).toBeGreaterThan(0)
    for (const [href, name] of clusters.slice(0, 3)) {
      // The address after the hash is the app's own path, and a label such as "Entries: 7" gives
      // the length of 7 that its list must have.
      await page.goto(ORIGIN + href.split('#')[1])
      await expect(items(page)).toHaveCount(Number(name?.split(' ')[1]))
    }
  } finally {
    display.close()
  }
})

for (const [place, edges] of [
  ['a pole', [{ lat: -90, lng: 0 }]],
  ['the date line', [-179.9, 179.9].map((lng) => ({ lat: -14, lng }))],
] as const) {
  test(`an entry that was written at ${place} has its whole pin on the map`, async ({ page }) => {
    await seedEntries(
      page,
      edges.map((location) => ({ date: '2024-03-01', text: '', location })),
    )
    await openView(page, 'Atlas')
    // The two points by the date line are 0.2 degrees apart on the globe but at opposite ends of
    // the map, so two pins are expected.
    await expect(pins(page)).toHaveCount(edges.length)
    const map = (await page.locator('.maplibregl-canvas').boundingBox())!
    for (const pin of await pins(page).all()) {
      const { x, width } = (await pin.boundingBox())!
      expect(x).toBeGreaterThanOrEqual(map.x)
      expect(x + width).toBeLessThanOrEqual(map.x + map.width)
      await expect(pin).toBeInViewport({ ratio: 1 })
    }
  })
}

test('where nothing can draw the map, the atlas says what is missing', async ({ launch }) => {
  const { page } = await launch({ env: { RIDEVA_BROWSER_ARGS: '--disable-3d-apis' } })
  await openView(page, 'Atlas')
  await expect(page.getByText('The map needs WebGL')).toBeVisible()
})
