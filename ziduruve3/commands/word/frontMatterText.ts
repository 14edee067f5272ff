import { parse, stringify } from 'yaml'
import type { FrontMatter } from '../../setup/word/markdown/yamlStorage'

export function writeFrontMatter(record: FrontMatter, format?: string): string {
  if (Object.keys(record).length === 0) return ''
  if (format === 'json') return JSON.stringify(record)
  return stringify(record, { trueStr: 'True', falseStr: 'False', nullStr: 'Null' })
}

/** Undefined for a text that does not parse. */
export function readData(text: string, format: string): unknown {
  try {
    return format === 'json' ? JSON.parse(text) : parse(text)
  } catch {
    return undefined
  }
}
