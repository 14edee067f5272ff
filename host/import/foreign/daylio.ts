import type { ImportEntryContent } from '@shared/channels/import'
import { escapeHtml } from '@shared/html/escapeHtml'
import { DateTime } from 'luxon'
import { entryContent, titleHeading } from '../entryContent'
import type { ImportRun } from '../importRun'
import { readCsvRows } from './csvRows'
import { readEnglishDate } from './englishDate'

const SENTIMENT_BY_MOOD = new Map([
  ['rad', 1.75],
  ['good', 1.25],
  ['meh', 1],
  // The older and the newer name of one mood.
  ['fugly', 0.75],
  ['bad', 0.75],
  ['awful', 0.25],
])

type Row = Record<string, string | undefined>

/** The export writes the time as the phone does, which may be "오후 10:05", "10:05 μ.μ." or "22 h 05". */
const HALVES_OF_DAY = {
  am: /a\.?\s?m|pg|π\.?\s?μ|上午|凌晨|清晨|早上|午前|오전|ص/i,
  pm: /p\.?\s?m|ptg|μ\.?\s?μ|下午|晚上|中午|午後|오후|م/i,
}

function englishTime(time: string): string {
  const half = Object.entries(HALVES_OF_DAY).find(([, words]) => words.test(time))?.[0]
  const [hour, minute = '00'] = time.match(/\d+/g) ?? []
  return half ? `${hour}:${minute} ${half}` : time.replace(/\s?h\s?/, ':')
}

/** Phones set to Arabic or Persian also write the digits of their language. */
function westernDigits(text = ''): string {
  return text.replace(/[٠-٩۰-۹]/g, (digit) => String(digit.charCodeAt(0) & 0xf))
}

/**
 * Spreadsheets write a date as their country does: 9/8/2021 may be in August or September. The short
 * date beside it, as in "8-Sep", or the weekday tells which.
 */
function isoDay(date: string, { date: shortDate, weekday }: Row): string {
  const numbers = /^\s*(\d+)[-/. ]+(\d+)[-/. ]+(\d+)\W*$/.exec(date)?.slice(1).map(Number)
  if (!numbers) return date.replace('-', ' ')
  const [first = 0, second = 0, third = 0] = numbers
  const year = third < 100 ? 2000 + third : third
  const possible = [
    { year: first, month: second, day: third },
    { year, month: second, day: first },
    { year, month: first, day: second },
  ].flatMap((parts) => {
    const day = DateTime.fromObject(parts, { locale: 'en-US' })
    return parts.year >= 1000 && day.isValid ? [day] : []
  })
  const isTold = (day: DateTime) =>
    day.weekdayLong === weekday || westernDigits(shortDate).match(/\d+/g)?.join() === `${day.day}`
  const day = possible.length > 1 ? possible.find(isTold) : possible[0]
  return day?.toISODate() ?? ''
}

/** Older exports have the year in a column of its own. Without a readable time, the day remains. */
function dateOf(row: Row): Date | null {
  const day = isoDay(westernDigits(row.full_date || [row.date, row.year].join(' ')), row)
  const time = westernDigits(row.time)
  return readEnglishDate([day, englishTime(time)].join(' ')) ?? readEnglishDate(day)
}

/** Every "<", with the whole tag where it begins one that formats a note. */
const TAG =
  /<(?:(\/?(?:a|b|br|del|div|em|font|h\d|i|li|ol|p|s|span|strike|strong|u|ul))(?:\s+[a-z-]+=(?:"[^"<>]*"|'[^'<>]*'))*\s*\/?>)?/gi

/**
 * Notes are plain text, or HTML where the writer has formatted them. Only a tag that has its
 * counterpart formats anything; any other "<" was typed.
 */
function noteHtml(note: string): string {
  const names = new Set(Array.from(note.matchAll(TAG), ([, name]) => name?.toLowerCase()))
  function isFormatting(tagName = '') {
    const name = tagName.toLowerCase().replace('/', '')
    return name === 'br' || (names.has(name) && names.has(`/${name}`))
  }
  const html = [...names].some(isFormatting)
    ? note.replace(TAG, (tag, name) => (isFormatting(name) ? tag : escapeHtml(tag)))
    : escapeHtml(note)
  return /<(?:br|p|div|[ou]l)\b/i.test(html) ? html : html.replace(/\r?\n/g, '<br>')
}

function mapDaylioRow(row: Row): ImportEntryContent {
  const entryDate = dateOf(row)
  if (!entryDate) throw new Error('The row has no date')
  const mood = row.mood?.trim() ?? ''
  const sentiment = SENTIMENT_BY_MOOD.get(mood)
  const activities = row.activities?.split('|') ?? []
  return entryContent({
    text: titleHeading(row.note_title?.trim() ?? '') + noteHtml(row.note ?? ''),
    type: 'html',
    entryDate,
    sentiment: sentiment ?? 0,
    // Moods are named in the writer's language, or as they like. Only the word tells what was felt.
    tags: [sentiment ? '' : mood, ...activities].map((tag) => tag.trim()).filter(Boolean),
  })
}

export async function importDaylio(file: string, run: ImportRun): Promise<void> {
  const rows = await readCsvRows(file, (error) => run.reportUnreadable('Daylio', error))
  let columns: string[] | undefined
  let index = 0
  for await (const fields of rows) {
    if (!columns) {
      columns = fields
      // Without this, any text file would be one failure for each of its lines.
      if (!columns.includes('date')) throw new Error('The file has no "date" column')
      continue
    }
    index += 1
    if (fields.every((field) => !field.trim())) continue
    if (fields.length > columns.length) {
      // A note without quotes around it is split at its commas.
      const note = fields.splice(columns.length - 1).join(',')
      fields.push(note.replace(/(?<!,),+$/, ''))
    }
    const row = Object.fromEntries(columns.map((column, at) => [column, fields[at]]))
    await run.importEntry('Daylio', index, () => {
      // Spreadsheets leave out the empty fields at the end of some rows.
      if (columns!.indexOf('mood') >= fields.length) throw new Error('The row is cut off')
      return mapDaylioRow(row)
    })
  }
}
