import type { MessageCompiler, MessageContext } from 'vue-i18n'

const PLACEHOLDER = /\{([A-Za-z0-9]+)\}/

/**
 * Texts are plain, with placeholders in braces and nothing else. The library's own syntax would
 * read `@` as a link and `|` as a plural. Numbered placeholders occur in the UI kit's strings.
 */
export const compileMessage: MessageCompiler = (message) => {
  // Splitting on a group leaves the literal pieces at even and the names at odd positions.
  const pieces = String(message).split(PLACEHOLDER)
  const render = ({ type, list, named }: MessageContext) => {
    const filled = pieces.map((piece, position) => {
      if (position % 2 === 0) return piece
      return /^\d+$/.test(piece) ? list(Number(piece)) : named(piece)
    })
    // A text with element slots is rendered from its pieces.
    return type === 'vnode' ? filled : filled.join('')
  }
  return render as ReturnType<MessageCompiler>
}
