import { expect, type Page } from '@playwright/test'
import { signInWithDrive } from '../accounts/signedIn'
import type { App } from '../harness'
import type { StandIns } from '../standins'

/** Opening the page takes several calls in a row, and the start of the mascot's clips. */
export const OPENING = { timeout: 60_000 }

export const composer = (page: Page) => page.getByRole('textbox', { name: /^Message / })
export const messageList = (page: Page) => page.getByRole('log')
export const button = (page: Page, name: string) => page.getByRole('button', { name })

export async function goTo(page: Page, destination: 'Zuzo' | 'Timeline'): Promise<void> {
  await page.getByRole('navigation').getByText(destination).click()
}

/** Signs in and opens the companion, in a conversation that has no messages yet. */
export async function openCompanion(app: App, standIns: StandIns) {
  const { user, drive } = await signInWithDrive(app, standIns)
  const conversation = standIns.conversations.add(user, drive.id)
  await goTo(app.page, 'Zuzo')
  await expect.poll(() => standIns.conversations.database.listenedPaths, OPENING).toHaveLength(3)
  await expect(composer(app.page)).toBeEditable()
  return { user, drive, conversation }
}

export async function say(page: Page, text: string): Promise<void> {
  await composer(page).fill(text)
  await page.getByRole('button', { name: 'Send message' }).click()
}
