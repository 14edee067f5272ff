import type { Element, ElementContent, Root } from 'hast'
import { showsSomething } from './repair/lines'
import { attribute, element, isTag, rewriteElements, text } from './tree'

/** Each costs the browser milliseconds, seen or not. */
const MOST_PLAYERS = 200

/**
 * Makes links of videos and sounds that are not played: those beyond a number that nobody writes, and all in
 * the editor, which has no players and would drop them with their addresses.
 */
export function linkPlayers(tree: Root, played = MOST_PLAYERS): void {
  let left = played
  rewriteElements(tree, (node) => {
    if (!isTag(node, 'video', 'audio') || left-- > 0) return
    Object.assign(node, element('span', {}, [...linkTo(node), ...node.children]))
  })
}

function linkTo(player: Element): ElementContent[] {
  const addresses = [player, ...player.children].map((node) =>
    isTag(node, 'video', 'audio', 'source') ? attribute(node, 'src') : '',
  )
  const href = addresses.find((address) => /^https?:/i.test(address))
  const isLinked = player.children.some((node) => isTag(node, 'a') && node.properties.href === href)
  if (!href || isLinked) return []
  const link = element('a', { href }, [text(href)])
  // What it says to browsers without players would become part of the address.
  return player.children.some(showsSomething) ? [link, text(' ')] : [link]
}
