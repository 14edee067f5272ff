import { escapeHtml } from '@shared/html/escapeHtml'
import { entryDateLabel } from '@window/journal/dateLabels'
import type { DetailedEntry } from '@window/journal/entries'
import { factsOf, type Fact } from '@window/journal/facts'

const SEPARATOR = ' · '
const MUTED = 'color: #555555'
const ICON_STYLE = 'display: inline-block; width: 1em; height: 1em; vertical-align: middle'

const muted = (text: string) => `<span style="${MUTED}">${escapeHtml(text)}</span>`

/** The parts follow each other as in the interface, and each reads in its own direction. */
function line(parts: string[]): string {
  if (parts.length === 0) return ''
  const isolated = parts.map((part) => `<bdi>${part}</bdi>`)
  const { dir } = document.documentElement
  return `<p class="facts" dir="${dir}" style="margin: 0">${isolated.join(SEPARATOR)}</p>`
}

/** The address is absolute because the frame's sanitiser drops relative ones. */
function icon(path: string): string {
  const address = new URL(path, location.href).href
  return `<img src="${address}" alt="" width="20" height="20" style="${ICON_STYLE}"> `
}

const factHtml = ({ picture, text }: Fact) => (picture ? icon(picture) : '') + muted(text)

/** What the viewer tells of an entry besides its text, between two rules. */
export function entryHeader({ entry, tags }: DetailedEntry, temperatureUnit: string): string {
  const date = entryDateLabel(entry, { dateStyle: 'long', timeStyle: 'short' })
  return [
    '<hr>\n',
    `<h1 style="${MUTED}; margin: 0">${escapeHtml(date)}</h1>`,
    line(factsOf(entry, temperatureUnit).map(factHtml)),
    line(tags.map(({ name }) => muted(name))),
    '<hr>\n',
  ].join('')
}
