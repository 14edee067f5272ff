import writeGood from 'write-good'
import type { LintRequest } from './requests'

// Two of the linter's rules assign to `match` without declaring it, which a module may not.
Object.assign(globalThis, { match: null })

onmessage = ({ data }: MessageEvent<LintRequest>) =>
  postMessage({ suggestions: writeGood(data.text) })
