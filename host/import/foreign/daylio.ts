import { createReadStream } from 'node:fs'
import type { ImportEntryContent } from '@shared/channels/import'
import { parse } from 'csv-parse'
import { entryContent } from '../entryContent'
import type { ImportRun } from '../importRun'
import { readEnglishDate } from './englishDate'

const SENTIMENT_BY_MOOD = new Map([
  ['rad', 1.75],
  ['good', 1.25],
  ['meh', 1],
  ['fugly', 0.75],
  ['awful', 0.25],
])

function mapDaylioRow(row: Record<string, string | undefined>): ImportEntryContent {
  return entryContent({
    text: row.note ?? '',
    type: 'html',
    entryDate: readEnglishDate([row.date, row.year, row.time].join(' ')) ?? new Date(),
    sentiment: SENTIMENT_BY_MOOD.get(row.mood ?? '') ?? 0,
  })
}

export async function importDaylio(file: string, run: ImportRun): Promise<void> {
  const parser = parse({
    bom: true,
    record_delimiter: ['\r\n', '\n'],
    relax_column_count: true,
    relax_quotes: true,
    // A failing stream would take the rows it has buffered with it.
    skip_records_with_error: true,
  })
  parser.on('skip', (error) => run.reportUnreadable('Daylio', error))
  const source = createReadStream(file).on('error', (error) => parser.destroy(error))

  let columns: string[] | undefined
  let index = 0
  try {
    for await (const fields of source.pipe(parser) as AsyncIterable<string[]>) {
      if (!columns) {
        columns = fields
        // Without this, any text file would become a heap of empty entries dated today.
        if (!columns.includes('date')) throw new Error('The file has no "date" column')
        continue
      }
      index += 1
      if (fields.length < columns.length) continue
      const row = Object.fromEntries(columns.map((column, at) => [column, fields[at]]))
      await run.importEntry('Daylio', index, () => mapDaylioRow(row))
    }
  } finally {
    source.destroy()
  }
}
