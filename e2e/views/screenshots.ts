// Retakes the README's pictures from the real application, with the sample journal.
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { ThemeMode } from '@shared/settings'
import { expect, type Page } from '@playwright/test'
import sharp from 'sharp'
import { launchApp } from '../harness/app'
import { projectRoot } from '../harness/installation'
import { seedEntries } from './seed'
import { sampleJournal } from './seed/sampleJournal'
import { items, openView, viewerText } from './viewsPage'

const folder = join(projectRoot, 'docs/images')

/**
 * Each picture gets an app of its own, which is disposed of even when a step fails. The arrange
 * callback runs after the seeding, so it can rely on the sample entries.
 */
async function capture(name: string, theme: ThemeMode, arrange: (page: Page) => Promise<void>) {
  const app = await launchApp({ settings: { theme } })
  try {
    const { page } = app
    await seedEntries(page, await sampleJournal(app.files))
    await arrange(page)
    // Parks the pointer that arrange left over some element, so that no hover effect is pictured.
    await page.mouse.move(0, 0)
    // Passes once the first tile still without an img lies outside the viewport, or no such tile
    // is left.
    await expect(page.locator('.mediaTile:not(:has(img))').first()).not.toBeInViewport()
    // An img in the document may not be decoded yet and could be pictured blank; a broken one
    // rejects here and fails the run.
    await page.evaluate(() => Promise.all([...document.images].map((image) => image.decode())))
    const picture = await page.screenshot({ animations: 'disabled' })
    await sharp(picture)
      .png({ compressionLevel: 9 })
      .toFile(join(folder, `${name}.png`))
  } finally {
    await app.dispose()
  }
}

await mkdir(folder, { recursive: true })

await capture('timeline', ThemeMode.LIGHT, async (page) => {
  await items(page).filter({ hasText: 'First light' }).click()
  await viewerText(page).getByRole('heading').click()
})

await capture('calendar', ThemeMode.DARK, async (page) => {
  await openView(page, 'Calendar')
  // Early in a month, most of the sample's entries lie in the last one.
  if (new Date().getDate() < 7) await page.getByRole('button', { name: 'Previous' }).click()
  await page.getByText('Counting meteors').waitFor()
  await page.getByRole('heading', { level: 1 }).click()
})
