import { SaxesParser } from 'saxes'

/** Exporters also let control characters through, as they stand or by number. */
const HARMLESS = /disallowed character\.|malformed character entity/

/** Tells faults by their text: an `Error` for each sign of a file that a crash left full of zeros takes minutes. */
export class XmlParser extends SaxesParser<{ position: false }> {
  constructor(private readonly onFault: (message: string) => void) {
    super({ position: false })
  }

  override fail(message: string): this {
    if (!HARMLESS.test(message)) this.onFault(message)
    return this
  }
}
