/*
 * Converts each posted request with readText and posts back the result.
 */
import { readText, type TextRequest } from './readText'

onmessage = ({ data }: MessageEvent<TextRequest>) => {
  readText(data).then((read) => postMessage(read), reportError)
}
