import { stat } from 'node:fs/promises'
import { pictureFormat } from '@host/media/pictures/pictureFormat'
import type { PickedMetadata } from '@shared/channels/files'
import { DateTime } from 'luxon'

/** The library calls the tag `DateTime` "ModifyDate", and works out the signed degrees itself. */
interface ExifTags {
  ModifyDate?: unknown
  OffsetTime?: unknown
  DateTimeOriginal?: unknown
  OffsetTimeOriginal?: unknown
  GPSLatitudeRef?: unknown
  GPSLongitudeRef?: unknown
  latitude?: number
  longitude?: number
}

function dateOf(text: unknown): Date | null {
  const [year, month, day, hour, minute, second] = String(text).match(/\d+/g)?.map(Number) ?? []
  if (second === undefined) return null
  const date = DateTime.fromObject({ year, month, day, hour, minute, second })
  return date.isValid ? date.toJSDate() : null
}

/** These zone names count against the offset: +09:00 is "Etc/GMT-9". */
function zoneOf(offset: unknown): string | null {
  const hours = Number.parseInt(String(offset), 10)
  return Number.isNaN(hours) ? null : `Etc/GMT${hours >= 0 ? '-' : '+'}${Math.abs(hours)}`
}

function locationOf({
  GPSLatitudeRef,
  GPSLongitudeRef,
  latitude = NaN,
  longitude = NaN,
}: ExifTags) {
  const isOnEarth = Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180
  // Phones that have not found their place yet write zeros.
  const isKnown = isOnEarth && (latitude !== 0 || longitude !== 0)
  return GPSLatitudeRef && GPSLongitudeRef && isKnown ? { lat: latitude, lng: longitude } : null
}

async function readExif(photo: string): Promise<PickedMetadata> {
  const { default: exifr } = await import('exifr')
  const tags: ExifTags = (await exifr.parse(photo, { reviveValues: false })) ?? {}
  // A program in which the photo was edited since has changed the other date.
  const taken = dateOf(tags.DateTimeOriginal)
  const date = taken ?? dateOf(tags.ModifyDate)
  const timezone = date && zoneOf((taken && tags.OffsetTimeOriginal) ?? tags.OffsetTime)
  const location = locationOf(tags)
  return { ...(date && { date }), ...(timezone && { timezone }), ...(location && { location }) }
}

/** A copy is born when it is made, but keeps the time at which its original was written. */
async function readAge(file: string): Promise<PickedMetadata> {
  const { birthtime, mtime } = await stat(file)
  const times = [birthtime, mtime].filter((time) => time.getTime() > 0)
  const [date] = times.sort((a, b) => a.getTime() - b.getTime())
  return date ? { date } : {}
}

async function isFromCamera(file: string): Promise<boolean> {
  const format = await pictureFormat(file)
  return format === 'jpg' || format === 'heic'
}

/** From the first photo of a camera, else from the first file's age. Null when nothing can be read. */
export async function readPickedMetadata(files: string[]): Promise<PickedMetadata | null> {
  const [first] = files
  if (!first) return null
  try {
    const fromCamera = await Promise.all(files.map(isFromCamera))
    const photo = files.find((_, index) => fromCamera[index])
    const metadata = await (photo ? readExif(photo) : readAge(first))
    return Object.keys(metadata).length > 0 ? metadata : null
  } catch (error) {
    console.error('Unable to read when and where a file was made: ', error)
    return null
  }
}
