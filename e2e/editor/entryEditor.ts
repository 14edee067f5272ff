import { join } from 'node:path'
import { expect, type Locator, type Page } from '@playwright/test'
import sharp from 'sharp'
import type { App } from '../harness'

/** The entry editor, as a user of the English interface works it. */
export class EntryEditor {
  readonly page: Page
  readonly dialog: Locator
  /** The editing surface inside the frame. */
  readonly text: Locator
  readonly tiles: Locator

  constructor(private readonly app: App) {
    this.page = app.page
    this.dialog = this.page.getByRole('dialog', { name: 'Editor' })
    this.text = this.page.frameLocator('#editor').locator('.ProseMirror')
    this.tiles = this.dialog.getByRole('list', { name: 'Media' }).getByRole('button')
  }

  /** Waits until the entry's text is there and takes keys. */
  async ready(): Promise<this> {
    await expect(this.button('Done')).toBeEnabled()
    await expect(this.text).toBeFocused()
    return this
  }

  button(name: string | RegExp): Locator {
    return this.dialog.getByRole('button', { name, exact: true })
  }

  /** Presses a button of one of the dialogs that open over the editor. */
  async answer(dialog: string, button: string): Promise<void> {
    const asking = this.page.getByRole('dialog', { name: dialog, exact: true })
    await asking.getByRole('button', { name: button, exact: true }).click()
  }

  async type(text: string): Promise<void> {
    await expect(this.text).toBeFocused()
    await this.page.keyboard.type(text)
  }

  /** Fills the fields, by label, of the menu behind a button, and closes it. */
  async fill(button: Locator, fields: Record<string, string>): Promise<void> {
    await button.click()
    const menu = this.page.locator('.v-menu.v-overlay--active')
    await expect(menu.locator('input').first()).toBeFocused()
    for (const [label, value] of Object.entries(fields)) {
      await menu.getByLabel(label, { exact: true }).fill(value)
    }
    await this.page.keyboard.press('Escape')
    // Opened again while it closes, it would not take the focus.
    await expect(this.page.locator('.v-menu')).toHaveCount(0)
  }

  setDate(day: string, time: string): Promise<void> {
    return this.fill(this.dialog.getByTitle('Change Date & Time'), { Date: day, Time: time })
  }

  setPlace(address: string, coordinates: string): Promise<void> {
    return this.fill(this.button(/^Location/), { Address: address, 'Lat, Long': coordinates })
  }

  async addTag(title: string): Promise<void> {
    await this.button(/^Tags/).click()
    await this.page.getByLabel('Add a tag').fill(title)
    for (const key of ['Enter', 'Escape']) await this.page.keyboard.press(key)
    await expect(this.page.locator('.v-menu')).toHaveCount(0)
  }

  async choose(detail: 'Sentiment' | 'Activity', name: string): Promise<void> {
    await this.button(new RegExp(`^${detail}`)).click()
    const choices = this.page.getByRole('group', { name: detail })
    await choices.getByRole('button', { name, exact: true }).click()
    await expect(choices).toBeHidden()
  }

  async addMedia(source: 'Select from File' | 'Take Photo / Video' | 'Record Audio Note') {
    await this.button('Media').click()
    await this.answer('Media', source)
  }

  async attach(...paths: string[]): Promise<void> {
    const before = await this.tiles.count()
    await this.app.answerDialog(...paths)
    await this.addMedia('Select from File')
    await expect(this.tiles).toHaveCount(before + paths.length)
  }

  async done(): Promise<void> {
    await this.button('Done').click()
    await this.gone()
  }

  async gone(): Promise<void> {
    await expect(this.page.locator('#editor')).toHaveCount(0)
  }
}

export async function startEntry(app: App): Promise<EntryEditor> {
  await app.page.getByRole('button', { name: 'New Entry' }).first().click()
  return new EntryEditor(app).ready()
}

/** Opens the listed entry that shows the given words. */
export async function editEntry(app: App, words: string): Promise<EntryEditor> {
  await app.page.getByRole('option').filter({ hasText: words }).click()
  const viewer = app.page.getByRole('article')
  await expect(viewer.frameLocator('#preview').locator('body')).toContainText(words)
  await viewer.getByRole('button', { name: 'Editor' }).click()
  return new EntryEditor(app).ready()
}

/** Writes a new entry into the selected journal and saves it. */
export async function writeEntry(
  app: App,
  text: string,
  { tags = [], media = [] }: { tags?: string[]; media?: string[] } = {},
): Promise<void> {
  const editor = await startEntry(app)
  await editor.type(text)
  for (const tag of tags) await editor.addTag(tag)
  if (media.length > 0) await editor.attach(...media)
  await editor.done()
}

/** A JPEG taken beside the Eiffel Tower on 4 July 2021 at 18:30 by the clocks there. */
export async function photoFromParis(folder: string): Promise<string> {
  const path = join(folder, 'paris.jpg')
  await sharp({ create: { width: 320, height: 240, channels: 3, background: '#e9a15b' } })
    .withExif({
      IFD0: { DateTime: '2021:07:04 18:30:05' },
      IFD2: { OffsetTime: '+02:00' },
      IFD3: {
        GPSLatitudeRef: 'N',
        GPSLatitude: '48/1 51/1 36/1',
        GPSLongitudeRef: 'E',
        GPSLongitude: '2/1 18/1 0/1',
      },
    })
    .toFile(path)
  return path
}

/** Pictures without a file on the disk reach the entry only after `end`. */
export function holdPictures(page: Page) {
  return page.evaluateHandle(() => {
    let end = () => {}
    const arrived = new Promise<void>((resolve) => (end = resolve))
    const { arrayBuffer } = Blob.prototype
    Blob.prototype.arrayBuffer = async function () {
      await arrived
      return arrayBuffer.call(this)
    }
    return { end }
  })
}

export function pastePicture({ text }: EntryEditor): Promise<void> {
  return text.evaluate((text) => {
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File(['GIF89a'], 'image.gif', { type: 'image/gif' }))
    text.dispatchEvent(new ClipboardEvent('paste', { bubbles: true, clipboardData }))
  })
}
