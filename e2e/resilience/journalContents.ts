import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import type { Page } from '@playwright/test'
import { fetchableAddress, mediaAddress, type StoredMedia } from '@shared/fileAddresses'
import sharp from 'sharp'
import { storedRows } from '../editor/storedRows'
import type { App } from '../harness'

/** Follows the picture in every photo, so that a plain copy is known wherever it lies. */
const MARK = 'photograph of '

/** An entry's text, and the names in its photos. */
export interface Written {
  text: string
  photos: string[]
}

export function sampleEntries(count: number, word = 'Day'): Written[] {
  return Array.from({ length: count }, (_, index) => {
    const text = `${word}${index}`
    return { text, photos: ['a', 'b', 'c'].map((letter) => text + letter) }
  })
}

export async function photoBytes(name: string): Promise<Buffer> {
  const picture = sharp({ create: { width: 64, height: 48, channels: 3, background: '#e9a15b' } })
  return Buffer.concat([await picture.jpeg().toBuffer(), Buffer.from(MARK + name)])
}

export function photoFiles(app: App, names: string[]): Promise<string[]> {
  return Promise.all(
    names.map(async (name) => {
      const path = join(app.files, `${name}.jpg`)
      await writeFile(path, await photoBytes(name))
      return path
    }),
  )
}

export const photoName = (content: string) => content.split(MARK)[1] ?? 'unreadable'
export const withoutTags = (html: string | null) => html?.replace(/<[^>]*>/g, '') ?? ''
export const byText = (entries: Written[]) =>
  entries.toSorted((one, other) => one.text.localeCompare(other.text))

async function storedPhoto(page: Page, media: Omit<StoredMedia, 'incoming'>): Promise<string> {
  const address = fetchableAddress(mediaAddress({ ...media, incoming: true }), new URL(page.url()))
  return photoName(await page.evaluate(async (url) => (await fetch(url)).text(), address))
}

/** What the local journal holds, each photo read back through the host. */
export async function localEntries(page: Page): Promise<Written[]> {
  const files = await storedRows(page, 'mediaFilesV1')
  const rows = (await storedRows(page, 'entriesV1')).filter((row) => !row.linkedAccountId)
  const entries = rows.map(async ({ jId, text }) => {
    const photos = files
      .filter((file) => file.jId === jId)
      .map(({ name }) => storedPhoto(page, { table: 'mediaFilesV1', linkedAccountId: '', name }))
    return { text: withoutTags(text), photos: (await Promise.all(photos)).sort() }
  })
  return byText(await Promise.all(entries))
}

/** Leaves out what a running application removes meanwhile. */
async function filesIn(folder: string): Promise<string[]> {
  const members = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const found = members.map((member) => {
    const path = join(folder, member.name)
    if (member.isDirectory()) return filesIn(path)
    return member.isFile() ? [path] : []
  })
  return (await Promise.all(found)).flat()
}

/** The files of the user's data, the browser's profile included, in which a photo can be read. */
export async function plainCopies({ userData }: App): Promise<string[]> {
  const found: string[] = []
  for (const path of await filesIn(userData)) {
    const content = await readFile(path).catch(() => null)
    if (content?.includes(MARK)) found.push(relative(userData, path))
  }
  return found
}
