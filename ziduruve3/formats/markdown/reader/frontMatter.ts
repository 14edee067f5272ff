interface FrontMatterBlock {
  /** The block with the lines that enclose it; empty when the text has none. */
  source: string
  /** What stands between these lines. */
  yamlSource?: string
}

export interface FrontMatter extends FrontMatterBlock {
  /** Absent when the block cannot be read. */
  yaml?: Record<string, unknown>
  body: string
}

const KEY = /^[^\s:][^:\n\r\u2028\u2029]*:(\s|$)/m

export function findFrontMatter(text: string): FrontMatterBlock {
  const [source, lines] = /^---[ \t]*\n([^]*?\n)??(?:---|\.{3})[ \t]*(?=\n|$)/.exec(text) ?? []
  const yamlSource = lines?.slice(0, -1) ?? ''
  // Words without a key are text between two horizontal rules.
  const isText = !hasKey(yamlSource) && /^[ \t]*[^\s#]/m.test(yamlSource)
  return source && !isText ? { source, yamlSource } : { source: '' }
}

export function hasKey(yamlSource = ''): boolean {
  return KEY.test(yamlSource)
}

export async function splitFrontMatter(text: string): Promise<FrontMatter> {
  const { source, yamlSource } = findFrontMatter(text)
  const yaml = yamlSource ? await readRecord(yamlSource) : undefined
  return { source, yamlSource, yaml, body: text.slice(source.length) }
}

async function readRecord(content: string): Promise<Record<string, unknown> | undefined> {
  const { parse } = await import('yaml')
  try {
    const value: unknown = parse(content, { logLevel: 'error' })
    const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
    return isRecord ? (value as Record<string, unknown>) : undefined
  } catch {
    return undefined
  }
}
