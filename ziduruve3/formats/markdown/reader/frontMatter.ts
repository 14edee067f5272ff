interface FrontMatterBlock {
  /** The block with its "---" lines; empty when the text has none. */
  source: string
  /** What stands between these lines. */
  yamlSource: string
}

export interface FrontMatter extends FrontMatterBlock {
  /** Absent when the block cannot be read. */
  yaml?: Record<string, unknown>
  body: string
}

export function findFrontMatter(text: string): FrontMatterBlock {
  const [source, yamlSource] = /^---[ \t]*\n([^]*?)\n---[ \t]*(?=\n|$)/.exec(text) ?? []
  // Without a key these are two horizontal rules with text between them.
  return source && yamlSource && /^[^\s:][^:\n]*:(\s|$)/m.test(yamlSource)
    ? { source, yamlSource }
    : { source: '', yamlSource: '' }
}

export async function splitFrontMatter(text: string): Promise<FrontMatter> {
  const { source, yamlSource } = findFrontMatter(text)
  const yaml = source ? await readRecord(yamlSource) : undefined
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
