/*
 * Prepares and reads back a user's totem room for the companion tests. openRoom signs a user in,
 * puts a room into that user's preference in standIns.room and only then opens the page, while
 * savedRoom and savedTotems read the same preference, so a test can compare the page with what was
 * saved.
 */
import { expect, type Page } from '@playwright/test'
import { signInWithDrive } from '../accounts/signedIn'
import type { App } from '../harness'
import type { StandIns } from '../standins'
import type { User } from '../standins/users'
import { goTo } from './companionPage'

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
export const editor = (page: Page) => page.getByRole('dialog', { name: 'Totems', exact: true })

/** A totem as it shows on the page's stage. */
export const onStage = (page: Page, totemId: string) =>
  page.locator(`.roomWorld > .totem-furniture--${totemId}.totem-furniture--in-view`)

export const savedRoom = (standIns: StandIns, user: User) =>
  standIns.room.of(user).preference?.totems

/**
 * Undefined while the user has no preference; otherwise the ids in the order of the instances,
 * with any duplicates.
 */
export const savedTotems = (standIns: StandIns, user: User) =>
  savedRoom(standIns, user)?.instances.map(({ totemId }) => totemId)

/** Opens the companion for a user whose saved room has each of `totems` at its x. */
export async function openRoom(app: App, standIns: StandIns, totems: Record<string, number> = {}) {
  const { user } = await signInWithDrive(app, standIns)
  const placed = Object.entries(totems)
  // Set before goTo, so that the room is there when the page loads. Each key serves as instance id
  // and totem id alike, so a totem can stand here only once.
  standIns.room.of(user).preference = {
    mascotId: 'bear',
    totems: {
      stageSectionCount: 5,
      positionOrigin: 'stage-center',
      instances: placed.map(([id]) => ({ id, totemId: id })),
      instancePositions: Object.fromEntries(placed.map(([id, x]) => [id, { x, y: -0.24 }])),
      activeIds: [],
      positions: {},
    },
  }
  await goTo(app.page, 'Zuzo')
  await expect(button(app.page, 'Open Totems')).toBeEnabled()
  return user
}

export async function openEditor(page: Page, category: string): Promise<void> {
  await button(page, 'Open Totems').click()
  await button(page, category).click()
}

export async function closeEditor(page: Page): Promise<void> {
  await editor(page).getByRole('button', { name: 'Close' }).click()
  await expect(editor(page)).toBeHidden()
}
