import writeGood from 'write-good'
import type { LintRequest } from './requests'

onmessage = ({ data }: MessageEvent<LintRequest>) =>
  postMessage({ suggestions: writeGood(data.text) })
