export interface FrontMatter {
  /** The block with its "---" lines; empty when the text has none. */
  source: string
  /** Absent when the block cannot be read. */
  yaml?: Record<string, unknown>
  body: string
}

export async function splitFrontMatter(text: string): Promise<FrontMatter> {
  const [source, content] = /^---[ \t]*\n([^]*?)\n---[ \t]*(?=\n|$)/.exec(text) ?? []
  // Without a key these are two horizontal rules with text between them.
  if (!source || !content || !/^[^\s:][^:\n]*:(\s|$)/m.test(content)) {
    return { source: '', body: text }
  }
  return { source, yaml: await readRecord(content), body: text.slice(source.length) }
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
