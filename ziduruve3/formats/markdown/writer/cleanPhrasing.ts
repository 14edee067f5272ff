import type { Link, PhrasingContent, Text } from 'mdast'

type Mark = 'delete' | 'emphasis' | 'strong'

/** A text with its marks, or any other inline node, which keeps none. */
interface Run {
  node: PhrasingContent
  marks: Mark[]
}

const marksInsideOut: Mark[] = ['delete', 'emphasis', 'strong']

const endsInWord = /[^\s\p{P}\p{S}]$/u
const startsWithWord = /^[^\s\p{P}\p{S}]/u
const endsSentence = /[.,;:!?]$/
/** In scripts without capitals, words or particles join without a blank, as in "“東京”に". */
const endsJoined = /[\p{Lo}\p{Lm}\p{M}\p{scx=Han}]$/u
const startsJoined = /^[\p{Lo}\p{Lm}\p{scx=Han}]/u
/** What would read the marker behind it as a part of itself. */
const holdsMarker = /[!$\\]$/

/** Within an address, a marker would be read as letters of it. */
const openAddress = /(?:https?:\/\/|www\.)[^\s"<>[\\\]`|]{0,2000}$/i
const restOfAddress = /^[!#-;=?-Z^_a-z{}~]*(?<![*_~.,:;!?')])/

function plain(value: string): Text {
  return { type: 'text', value }
}

function isBlankText(node: PhrasingContent | undefined): boolean {
  return node?.type === 'text' && node.value === ' '
}

/** Rewrites one line so that no marker touches a blank, and each is read back as one. */
export function cleanPhrasing(line: PhrasingContent[]): PhrasingContent[] {
  const spaced = flatten(line, [], [])
    .flatMap(rewriteRun)
    // Two blanks would be read back as one, and a blank at an edge as none.
    .filter((node, index, all) => !isBlankText(node) || (index > 0 && !isBlankText(all[index - 1])))
  if (isBlankText(spaced.at(-1))) spaced.pop()
  return mergeNeighbours(spaced).map(strongInnermost)
}

function flatten(nodes: PhrasingContent[], marks: Mark[], runs: Run[]): Run[] {
  for (const node of nodes) {
    const last = runs.at(-1)
    if (node.type === 'delete' || node.type === 'emphasis' || node.type === 'strong') {
      const inner = marksInsideOut.filter((mark) => mark === node.type || marks.includes(mark))
      flatten(node.children, inner, runs)
    } else if (
      node.type === 'text' &&
      last?.node.type === 'text' &&
      `${last.marks}` === `${marks}`
    ) {
      last.node = plain(last.node.value + node.value)
    } else if (
      node.type === 'text' &&
      last?.node.type === 'text' &&
      openAddress.test(last.node.value)
    ) {
      const [rest] = restOfAddress.exec(node.value)!
      last.node = plain(last.node.value + rest)
      if (node.value !== rest) runs.push({ node: plain(node.value.slice(rest.length)), marks })
    } else {
      runs.push({ node: node.type === 'link' ? withWholeAddress(node) : node, marks })
    }
  }
  return runs
}

function withWholeAddress(link: Link): Link {
  const [first, ...others] = flatten(link.children, [], [])
  return first && !first.marks.length && !others.length ? { ...link, children: [first.node] } : link
}

/** Whether a blank has to part a text from what follows. Elsewhere it would be one that nobody wrote. */
function isParted(text: string, marks: Mark[], next: Run | undefined): boolean {
  if (next?.node.type === 'html') return text.endsWith('\\')
  if (next?.node.type !== 'text') return Boolean(next) && holdsMarker.test(text)
  const following = next.node.value
  // The serialiser writes such a letter as its code where a marker would not count beside it.
  if (endsJoined.test(text) || startsJoined.test(following)) return false
  if (marks.every((mark) => next.marks.includes(mark))) {
    return endsSentence.test(text) || (endsInWord.test(text) && !startsWithWord.test(following))
  }
  return !endsInWord.test(text) && startsWithWord.test(following)
}

function rewriteRun({ node, marks }: Run, index: number, runs: Run[]): PhrasingContent[] {
  if (node.type !== 'text') return [node]
  const core = node.value.trim().replace(/ {2,}/g, ' ')
  if (!core) return [plain(' ')]
  const marked = marks.reduce<PhrasingContent>(
    (inner, type) => ({ type, children: [inner] }),
    plain(core),
  )
  const before = /^\s/.test(node.value) ? [plain(' ')] : []
  const isSpaced = /\s$/.test(node.value) || isParted(core, marks, runs[index + 1])
  const after = isSpaced ? [plain(' ')] : []
  return [...before, marked, ...after]
}

function mergeNeighbours(nodes: PhrasingContent[]): PhrasingContent[] {
  const merged: PhrasingContent[] = []
  for (const node of nodes) {
    const last = merged.at(-1)
    if (last?.type === 'text' && node.type === 'text') {
      last.value += node.value
    } else if ((node.type === 'strong' || node.type === 'emphasis') && last?.type === node.type) {
      last.children = mergeNeighbours([...last.children, ...node.children])
    } else {
      merged.push(node)
    }
  }
  return merged
}

/** The serialiser writes "***" only for this nesting, the one a parser gives back. */
function strongInnermost(node: PhrasingContent): PhrasingContent {
  if (node.type !== 'strong' || node.children.length !== 1) return node
  const [only] = node.children
  if (only?.type !== 'emphasis') return node
  return { type: 'emphasis', children: [{ type: 'strong', children: only.children }] }
}
