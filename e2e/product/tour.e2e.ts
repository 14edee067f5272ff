// RIDEVA_TOUR_LOCALES=de,ja walks other languages; RIDEVA_TOUR_PICTURES names a folder for screenshots.
import { join } from 'node:path'
import type { Page } from '@playwright/test'
import { ThemeMode } from '@shared/settings'
import { expect, test } from '../harness'
import { accessibilityFaults } from '../harness/accessibility'
import { contactedHosts } from '../harness/netLog'
import { seedEntries } from '../views/seed'
import { sampleJournal } from '../views/seed/sampleJournal'
import { tourOnboarding, tourPages, tourSettings, tourWriting } from './tourStops'
import { unfinishedIn, wordingOf } from './wording'

/**
 * Without the variable the walk is in English. Without a folder no pictures are taken.
 */
const { RIDEVA_TOUR_LOCALES = 'en', RIDEVA_TOUR_PICTURES } = process.env
const SMALLEST_WINDOW = { mainWindowWidth: 900, mainWindowHeight: 680 }
const THEMES = { light: ThemeMode.LIGHT, dark: ThemeMode.DARK }

function readableText(page: Page): Promise<string> {
  return page.evaluate(() => {
    // innerText leaves out attributes, although users see or hear these four, so they are gathered
    // separately.
    const labels = ['aria-label', 'title', 'placeholder', 'alt'].flatMap((name) =>
      [...document.querySelectorAll(`[${name}]`)].map((element) => element.getAttribute(name)),
    )
    return [document.body.innerText, ...labels].join('\n')
  })
}

/** Pictures that failed, and icons for which the font has no glyph. */
function missingPictures(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    // An image that is still loading is not complete and is passed over. One that is complete but
    // has no width has failed.
    const failed = [...document.images].filter((it) => it.src && it.complete && !it.naturalWidth)
    // An icon draws its glyph through ::before or has a child. A visible one with neither shows
    // nothing.
    const blank = [...document.querySelectorAll('.v-icon')].filter(
      (icon) =>
        icon.checkVisibility() &&
        !icon.firstChild &&
        getComputedStyle(icon, '::before').content === 'none',
    )
    return [...failed, ...blank].map((element) => element.outerHTML)
  })
}

const LEGS = { writing: tourWriting, settings: tourSettings, pages: tourPages }

/**
 * One test for each locale, theme and leg: "en" alone gives 1 × 2 × 3 = 6, "de,ja" gives 12, with
 * titles such as "de-dark-pages". Only the leg through the pages begins with the onboarding.
 */
const tours = RIDEVA_TOUR_LOCALES.split(',').flatMap((locale) =>
  Object.entries(THEMES).flatMap(([look, theme]) =>
    Object.entries(LEGS).map(([leg, walk]) => ({
      title: `${locale}-${look}-${leg}`,
      locale,
      theme,
      walk,
      isFirstStart: walk === tourPages,
    })),
  ),
)

for (const { title, locale, theme, walk, isFirstStart } of tours) {
  test(`every screen is finished and contacts nobody: ${title}`, async ({ launch }, testInfo) => {
    test.slow()
    const log = testInfo.outputPath('network.json')
    const app = await launch({
      settings: { theme, locale, ...SMALLEST_WINDOW, ...(isFirstStart && { seenOnboard: null }) },
      fakeMedia: true,
      env: { RIDEVA_BROWSER_ARGS: `--log-net-log=${log}` },
    })
    const { page } = app

    let stops = 0
    // The checks are soft, so that a fault on one screen does not hide those on the next. Taking
    // the errors out with splice blames each on the stop where it came up, and leaves for the end
    // only those after the last stop.
    async function stop(name: string): Promise<void> {
      // Other languages change the words, not the structure or the colours.
      if (locale === 'en') expect.soft(await accessibilityFaults(page), name).toEqual([])
      expect.soft(unfinishedIn(await readableText(page)), name).toEqual([])
      expect.soft(await missingPictures(page), name).toEqual([])
      expect.soft(app.errors.splice(0), name).toEqual([])
      if (!RIDEVA_TOUR_PICTURES) return
      // The padded number keeps the pictures of a tour in the order of the walk when they are
      // sorted by name.
      const path = join(RIDEVA_TOUR_PICTURES, `${title}-${String(++stops).padStart(2, '0')}.png`)
      await page.screenshot({ path, animations: 'disabled' })
    }

    const { default: catalogue } = await import(`../../i18n/${locale}/index.ts`)
    const named = wordingOf(catalogue)
    const tour = { page, named, stop }
    if (isFirstStart) await tourOnboarding(tour)
    // The empty journal has to be on screen before entries are seeded into it.
    await page.getByText(named('No entries to display.')).waitFor()
    await seedEntries(page, await sampleJournal(app.files))
    await walk(tour)

    // The browser completes its network log when it closes, so the log is read after the quit.
    await app.quit()
    expect(app.errors).toEqual([])
    expect(contactedHosts(log)).toEqual(['127.0.0.1'])
  })
}
