/*
 * Answers a posted text with its word counts, in a worker.
 */
import { wordDensity } from './measures'
import type { WordDensityRequest } from './requests'

onmessage = ({ data }: MessageEvent<WordDensityRequest>) => postMessage(wordDensity(data.text))
