const BLOCK = /^(BODY|P|DIV|H[1-6]|[UO]L|LI|BLOCKQUOTE|PRE|HR|BR|TABLE|T[DH])$/

function isLineEdge(sibling: Node | null, parent: Node | null): boolean {
  return BLOCK.test((sibling ?? parent)?.nodeName ?? '')
}

/**
 * The editor keeps every blank it is given. It writes no line feeds outside code, so blanks
 * around one are the indentation of imported markup, and count as in a browser.
 */
export function dropLayoutBlanks(root: HTMLElement): HTMLElement {
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const node = texts.currentNode as Text
    const { data, previousSibling, nextSibling, parentElement } = node
    if (!data.includes('\n') || parentElement?.closest('pre')) continue

    node.data = data.replace(/[ \t\r\n]+/g, (blanks, offset: number) => {
      if (!blanks.includes('\n')) return blanks
      const leads = offset === 0 && isLineEdge(previousSibling, parentElement)
      const trails =
        offset + blanks.length === data.length && isLineEdge(nextSibling, parentElement)
      return leads || trails ? '' : ' '
    })
  }
  return root
}
