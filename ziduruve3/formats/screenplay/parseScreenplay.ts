import type { ScreenplayParseResult } from './syntaxTree'

export type ScreenplayType = 'fountain' | 'fdx'

/** Reads a screenplay, loading only the parser that its type needs. */
export async function parseScreenplay(
  text: string,
  type: ScreenplayType,
): Promise<ScreenplayParseResult> {
  if (type === 'fdx') {
    const { FdxParser } = await import('./fdx/parser')
    return new FdxParser().parse(text)
  }
  const { FountainParser } = await import('./fountain/parser')
  return new FountainParser().parse(text)
}
