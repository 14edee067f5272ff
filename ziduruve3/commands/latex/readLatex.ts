// Heavy: import it only once there is a text to read.
import { LatexConverter } from '../../formats/latex/converter'
import { LatexParser } from '../../formats/latex/parser'
import { hashColor } from '../../setup/latex/hashColor'

export function readLatex(text: string): { html: string; preamble: string } {
  const { metadata, root } = new LatexParser().parse(text)
  return { html: new LatexConverter(hashColor).convert(root), preamble: metadata }
}
