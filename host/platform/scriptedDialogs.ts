import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { z } from 'zod'
import type { Dialogs } from './desktopPlatform'

/** Dialogs that nobody sees: each consumes the first of the file's JSON lines, a list of paths. */
export function scriptedDialogs(answersFile: string): Dialogs {
  async function nextAnswer(): Promise<string[]> {
    if (!existsSync(answersFile)) return []
    const [first, ...rest] = readFileSync(answersFile, 'utf8').split('\n')
    writeFileSync(answersFile, rest.join('\n'))
    return first ? z.array(z.string()).parse(JSON.parse(first)) : []
  }
  return { open: nextAnswer, save: async () => (await nextAnswer())[0] ?? null }
}
