/*
 * Runs each text measure in a fresh module worker, so that a long text does not block the page.
 * The workers import the request types from here, which keeps both ends of the message in step.
 */
import type { LintSuggestion, TextAnalysis, WordDensity } from '@shared/frames/word'
import { askWorker } from '../bridge/askWorker'

export interface AnalysisRequest {
  text: string
}
export type LintRequest = AnalysisRequest
export type WordDensityRequest = AnalysisRequest

export function lintText(text: string): Promise<{ suggestions: LintSuggestion[] }> {
  // Bundlers such as Vite detect a worker by this literal `new URL` inside `new Worker`, so the
  // path cannot move into a variable.
  return askWorker(new Worker(new URL('./lint.worker.ts', import.meta.url), { type: 'module' }), {
    text,
  })
}

export function analyzeText(text: string): Promise<TextAnalysis> {
  const worker = new Worker(new URL('./analyze.worker.ts', import.meta.url), { type: 'module' })
  return askWorker(worker, { text })
}

export function measureWordDensity(text: string): Promise<WordDensity> {
  const worker = new Worker(new URL('./density.worker.ts', import.meta.url), { type: 'module' })
  return askWorker(worker, { text })
}
