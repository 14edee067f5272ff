// Heavy: import it only once there is a text to read.
import { LatexConverter } from '../../formats/latex/converter'
import { LatexParser } from '../../formats/latex/parser'

/** A canvas writes any opaque colour that it knows in the hash form. */
function standardiseColor(name: string): string | undefined {
  if (!/^[a-z]+$/i.test(name)) return undefined
  const context = new OffscreenCanvas(1, 1).getContext('2d')
  if (!context) return undefined
  context.fillStyle = 'transparent'
  context.fillStyle = name
  return context.fillStyle.startsWith('#') ? context.fillStyle : undefined
}

export function readLatex(text: string): { html: string; preamble: string } {
  const { metadata, root } = new LatexParser().parse(text)
  return { html: new LatexConverter(standardiseColor).convert(root), preamble: metadata }
}
