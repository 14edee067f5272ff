const BLOCK = /^(BODY|P|DIV|H[1-6]|[UO]L|LI|BLOCKQUOTE|PRE|HR|TABLE|T[DH])$/

const isBlock = (node: Node | null) => BLOCK.test(node?.nodeName ?? '')

const isLineEdge = (sibling: Node | null, parent: Node | null) =>
  sibling?.nodeName === 'BR' || isBlock(sibling ?? parent)

/**
 * Every blank that was typed is shown, so that a poem keeps its shape. The editor writes no line
 * feeds outside code and nothing between blocks: blanks there are the indentation of imported
 * markup, and count as in a browser.
 */
export function dropLayoutBlanks(root: HTMLElement): HTMLElement {
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const node = texts.currentNode as Text
    const { data, previousSibling, nextSibling, parentElement } = node
    if (parentElement?.closest('pre')) continue
    const begins = isLineEdge(previousSibling, parentElement)
    const ends = isLineEdge(nextSibling, parentElement)
    const isAtBlock = isBlock(previousSibling) || isBlock(nextSibling)
    if (begins && ends && isAtBlock && /^[ \t]*$/.test(data)) node.data = ''
    if (!data.includes('\n')) continue

    node.data = data.replace(/[ \t\r\n]+/g, (blanks, offset: number) => {
      if (!blanks.includes('\n')) return blanks
      const isLayout = (begins && offset === 0) || (ends && offset + blanks.length === data.length)
      return isLayout ? '' : ' '
    })
  }
  return root
}
