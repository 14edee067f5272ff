/*
 * Answers a posted text with its reading measures, in a worker.
 */
import { analyze } from './measures'
import type { AnalysisRequest } from './requests'

onmessage = ({ data }: MessageEvent<AnalysisRequest>) => postMessage(analyze(data.text))
