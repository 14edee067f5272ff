import { createReadStream } from 'node:fs'
import { createXmlRepair } from './repairXml'
import { XmlParser } from './xmlParser'

export type XmlEvent =
  | { kind: 'open' | 'close'; name: string }
  | { kind: 'text'; text: string }
  | { kind: 'error'; error: Error }

const DECLARED_ENCODING = /^<\?xml[^>]*\sencoding\s*=\s*["']([^"']+)/

/** A closing tag that matches nothing closes all that is open, the document too. What follows is sound. */
const AFTER_THE_ROOT = /only one root|outside of root node/

/** What the file declares, unless it is sound UTF-8: some exporters write a declaration that is not true. */
async function encodingOf(file: string): Promise<string> {
  const strict = new TextDecoder('utf-8', { fatal: true })
  let declared: string | undefined
  for await (const chunk of createReadStream(file) as AsyncIterable<Buffer>) {
    declared ??= DECLARED_ENCODING.exec(chunk.toString('latin1'))?.[1]?.toLowerCase() ?? 'utf-8'
    if (declared === 'utf-8') break
    try {
      strict.decode(chunk, { stream: true })
    } catch {
      return declared
    }
  }
  return 'utf-8'
}

async function* readRepaired(file: string): AsyncGenerator<string> {
  const decoder = new TextDecoder(await encodingOf(file))
  const repair = createXmlRepair()
  for await (const chunk of createReadStream(file) as AsyncIterable<Buffer>) {
    yield repair(decoder.decode(chunk, { stream: true }), false)
  }
  yield repair(decoder.decode(), true)
}

/** More than any export nests. Deeper, each further element would take the parser longer. */
const MAX_DEPTH = 1000

/**
 * Reads an XML file piece by piece, and goes on after errors. The parser would gather a text whole
 * before it reports it, so the plain text of each `bulkElement` is led past the parser.
 */
export async function* readXmlEvents(file: string, bulkElement: string): AsyncGenerator<XmlEvent> {
  const events: XmlEvent[] = []
  let depth = 0
  let inBulkText = false

  const parser = new XmlParser((message) => {
    if (AFTER_THE_ROOT.test(message)) return
    // An error goes before the closings that it forced, so that it is seen within the damaged element.
    // The first of a piece tells enough, and a single tag can have a million.
    if (events[0]?.kind !== 'error') events.unshift({ kind: 'error', error: new Error(message) })
  })
  parser.on('opentag', ({ name, isSelfClosing }) => {
    events.push({ kind: 'open', name })
    depth++
    inBulkText = name === bulkElement && !isSelfClosing
  })
  parser.on('closetag', ({ name }) => {
    events.push({ kind: 'close', name })
    depth--
  })
  parser.on('text', (text) => void events.push({ kind: 'text', text }))
  parser.on('cdata', (text) => void events.push({ kind: 'text', text }))

  for await (const chunk of readRepaired(file)) {
    let start = 0
    while (start < chunk.length) {
      if (inBulkText) {
        const length = chunk.slice(start).search(/[<&]/)
        inBulkText = length < 0
        const end = inBulkText ? chunk.length : start + length
        yield { kind: 'text', text: chunk.slice(start, end) }
        start = end
      } else {
        const end = chunk.indexOf('>', start) + 1 || chunk.length
        parser.write(chunk.slice(start, end))
        if (events.length > 0) yield* events.splice(0)
        if (depth > MAX_DEPTH) {
          yield { kind: 'error', error: new Error('The elements are nested too deeply') }
          return
        }
        start = end
      }
    }
  }
  parser.close()
  yield* events
}
