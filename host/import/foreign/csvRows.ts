import { readFile } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { parse } from 'csv-parse'

/** Windows-1252 between 0x80 and 0x9F, which Node's own decoder leaves as control characters. */
const WESTERN_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ'

/** Spreadsheets save a file anew in an encoding of the system's. */
function decode(bytes: Buffer): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  const text = new TextDecoder().decode(bytes)
  // A file in UTF-8 may be damaged in places; one in another encoding is damaged all over.
  const count = (characters: RegExp) => text.match(characters)?.length ?? 0
  if (count(/\uFFFD/g) <= count(/[\x80-\uFFFC]/g)) return text

  const western = bytes.toString('latin1')
  if (/[^\0-\x7F]{6}/.test(western)) throw new Error('The encoding is not known')
  // Only a Mac's own kind of CSV ends its lines like this.
  if (/^[^\r\n]*\r(?!\n)/.test(western)) return new TextDecoder('macintosh').decode(bytes)
  return western.replace(/[\x80-\x9F]/g, (sign) => WESTERN_SIGNS.charAt(sign.charCodeAt(0) - 0x80))
}

/** The host answers others between them, also where they hold thousands of empty rows. */
async function* piecesOf(text: string): AsyncGenerator<string> {
  for (const piece of text.match(/[^]{1,4096}/gu) ?? []) {
    await setImmediate()
    yield piece
  }
}

/** The records of a CSV file whose column names are plain words, these first. */
export async function readCsvRows(
  file: string,
  onSkipped: (error: unknown) => void,
): Promise<AsyncIterable<string[]>> {
  const text = decode(await readFile(file))
  const parser = parse({
    delimiter: /[,;\t]/.exec(text)?.[0] ?? ',',
    record_delimiter: ['\r\n', '\n', '\r'],
    relax_column_count: true,
    relax_quotes: true,
    // A failing stream would take the rows it has buffered with it.
    skip_records_with_error: true,
  })
  parser.on('skip', onSkipped)
  return Readable.from(piecesOf(text)).pipe(parser)
}
