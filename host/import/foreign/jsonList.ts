import type { ZipMember } from '@host/files/zipArchive'

const MAX_VALUE_LENGTH = 64 * 1024 * 1024

/** A mark that separates or encloses values, with the number of brackets open around it. */
interface Punctuation {
  mark: string
  depth: number
  /** The text since the previous mark. */
  before: string
}

/**
 * The commas and brackets of the two outermost levels of a JSON text. Nothing is validated: unlike
 * a streaming parser's, a damaged item costs only itself, since the items are parsed one by one.
 */
async function* readPunctuation(bytes: AsyncIterable<Buffer>): AsyncGenerator<Punctuation> {
  const decoder = new TextDecoder()
  let depth = 0
  let inString = false
  let escaped = false
  let carried = ''

  for await (const chunk of bytes) {
    const text = decoder.decode(chunk, { stream: true })
    let start = 0
    for (let at = 0; at < text.length; at++) {
      const mark = text.charAt(at)
      if (escaped) escaped = false
      else if (mark === '"') inString = !inString
      else if (inString) escaped = mark === '\\'
      else if ('{[,]}'.includes(mark)) {
        if (mark === ']' || mark === '}') depth--
        if (depth <= (mark === ',' ? 2 : 1)) {
          yield { mark, depth, before: carried + text.slice(start, at) }
          carried = ''
          start = at + 1
        }
        if (mark === '[' || mark === '{') depth++
      }
    }
    carried += text.slice(start)
    if (carried.length > MAX_VALUE_LENGTH) throw new Error('A JSON value is too large')
  }
}

function opensList({ mark, depth, before }: Punctuation, key: string): boolean {
  return mark === '[' && depth === 1 && before.replace(/\s/g, '') === `"${key}":`
}

/** Whether the member is a JSON record with a list under `key`. Reads no further than needed. */
export async function holdsJsonList(member: ZipMember, key: string): Promise<boolean> {
  for await (const punctuation of readPunctuation(member.bytes())) {
    if (opensList(punctuation, key)) return true
  }
  return false
}

/** The items of that list, each as its JSON text. Throws, last, if the member is damaged. */
export async function* readJsonList(member: ZipMember, key: string): AsyncGenerator<string> {
  let place: 'before' | 'inside' | 'after' = 'before'
  // Read to the end: only there is the member's checksum tested.
  for await (const punctuation of readPunctuation(member.bytes())) {
    if (place === 'inside') {
      if (punctuation.before.trim()) yield punctuation.before
      if (punctuation.mark !== ',') place = 'after'
    } else if (place === 'before' && opensList(punctuation, key)) {
      place = 'inside'
    }
  }
  if (place !== 'after') throw new Error('The list is cut off')
}
