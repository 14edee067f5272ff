import type { Element } from 'hast'
import { attribute, isTag } from '../tree'

const EMOJI =
  /^(?:[\p{Extended_Pictographic}\p{Regional_Indicator}\p{Emoji_Modifier}\u{E0020}-\u{E007F}\u200D\uFE0F]|[\d#*]\uFE0F?\u20E3)+$/u

/** The emoji for which a picture stands: chats and mails draw theirs, each in its own way. */
export function emojiOf(picture: Element): string | undefined {
  const sign = attribute(picture, 'alt').trim()
  return isTag(picture, 'img') && EMOJI.test(sign) ? sign : undefined
}

/** Told by an address, a class or whatever else the page says of it. A photo may have such a name too. */
export function isDrawnEmoji(node: Element): boolean {
  return emojiOf(node) !== undefined && /emoji/i.test(JSON.stringify(node.properties))
}
