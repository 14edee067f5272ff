const TOKEN = /(?<marker>\*{1,3}|_{1,3}|~~|`+)|\\[*_~`]|./gsu

const isCode = (marker: string | undefined) => marker?.startsWith('`') ?? false
const isFence = (marker: string) => marker.startsWith('```')

/** A bullet, a multiplication sign and the underscore of `snake_case` open nothing. */
function opensSpan(text: string, marker: string, index: number): boolean {
  const end = index + marker.length
  if (!text.includes(marker, end)) return false
  if (isCode(marker)) return true
  const withinWord = marker.startsWith('_') && /[\p{L}\p{N}]/u.test(text.charAt(index - 1))
  return !withinWord && /\S/.test(text.charAt(end))
}

/** Takes a run of marker characters into the stack of open spans; false when it is plain text. */
function applyMarker(open: string[], text: string, marker: string, index: number): boolean {
  if (open.at(-1) === marker) open.pop()
  else if (isCode(open.at(-1))) return false
  else if (open.slice(-2).join('') === marker) open.splice(-2)
  else if (opensSpan(text, marker, index)) open.push(marker)
  else return false
  return true
}

/** How much of a text may be kept for each character that counts, and be searched for closing marks. */
const KEPT_PER_CHARACTER = 4
const READ_PER_CHARACTER = 16

/** Cuts after `length` characters, not counting emphasis and code markers, and appends "...". */
export function truncateMarkdown(markdown: string, length: number): string {
  const text = markdown.slice(0, READ_PER_CHARACTER * length)
  const open: string[] = []
  let count = 0
  let cut = { end: 0, open: [] as string[] }
  let isWhole = text.length === markdown.length
  for (const token of text.matchAll(TOKEN)) {
    const marker = token.groups?.marker
    if (token.index > KEPT_PER_CHARACTER * length) {
      isWhole = false
      break
    }
    if (marker && applyMarker(open, text, marker, token.index)) continue
    count += marker?.length ?? 1
    // A marker closes nothing after a blank, so the cut falls after the last visible character.
    if (!token[0].trim()) continue
    if (count > length) break
    cut = { end: token.index + token[0].length, open: [...open] }
  }
  if (isWhole && count <= length) return markdown
  const closers = cut.open.toReversed().map((it) => (isFence(it) ? `\n${it}\n` : it))
  return `${text.slice(0, cut.end)}${closers.join('')}...`
}
