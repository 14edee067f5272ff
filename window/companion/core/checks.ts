// Whatever a service sends is untrusted. Each reader gives the value, or undefined when it fails.
import { number } from '@window/services/remote/replySchemas'

export type Fields = Record<string, unknown>

export const ID_PATTERN = /^[a-zA-Z0-9_-]{1,128}$/

export function isPlainObject(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export const fieldsOf = (value: unknown): Fields => (isPlainObject(value) ? value : {})

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

export const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined)

export function matching(value: unknown, pattern: RegExp): string | undefined {
  return typeof value === 'string' && pattern.test(value) ? value : undefined
}

/** Trimmed and cut; a blank text counts as none. */
export function trimmedText(value: unknown, maxLength: number): string | undefined {
  return textOf(value)?.trim().slice(0, maxLength) || undefined
}

/** Also of a number that comes as text: read as absent, it could cost the user's room. */
export const finiteNumber = (value: unknown): number | undefined => number.safeParse(value).data

export function wholeNumber(value: unknown, least = 0): number | undefined {
  const read = finiteNumber(value) ?? Number.NaN
  return Number.isInteger(read) && read >= least ? read : undefined
}

export function isIsoInstant(value: unknown): value is string {
  return typeof value === 'string' && new Date(value).toJSON() === value
}
