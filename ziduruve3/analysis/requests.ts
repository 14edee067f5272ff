import type { LintSuggestion, TextAnalysis, WordDensity } from '@shared/frames/word'

export interface AnalysisRequest {
  text: string
}
export type LintRequest = AnalysisRequest
export type WordDensityRequest = AnalysisRequest

/** A worker serves one request and is then ended. */
function ask<Reply>(worker: Worker, request: AnalysisRequest): Promise<Reply> {
  return new Promise<Reply>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = ({ message }) =>
      reject(new Error(message ?? 'The text analysis did not start'))
    worker.postMessage(request)
  }).finally(() => worker.terminate())
}

export function lintText(text: string): Promise<{ suggestions: LintSuggestion[] }> {
  return ask(new Worker(new URL('./lint.worker.ts', import.meta.url), { type: 'module' }), { text })
}

export function analyzeText(text: string): Promise<TextAnalysis> {
  const worker = new Worker(new URL('./analyze.worker.ts', import.meta.url), { type: 'module' })
  return ask(worker, { text })
}

export function measureWordDensity(text: string): Promise<WordDensity> {
  const worker = new Worker(new URL('./density.worker.ts', import.meta.url), { type: 'module' })
  return ask(worker, { text })
}
