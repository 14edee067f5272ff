/*
 * Adds formulas, footnotes and citations to mdast's content unions, so that parser and writer can
 * narrow on `type`.
 */
import type { Literal, Parent, PhrasingContent } from 'mdast'

export interface BlockTex extends Literal {
  type: 'blockTex'
}

export interface InlineTex extends Literal {
  type: 'inlineTex'
}

/** Points to the footnote whose name is `value`. */
export interface FootnoteMark extends Literal {
  type: 'reference'
}

export interface Citation extends Literal {
  type: 'citation'
  wrapped: boolean
}

export interface Footnote extends Parent {
  type: 'footnotex'
  name: string
  /**
   * Inline only: a further line follows a `break`, not a new paragraph.
   */
  children: PhrasingContent[]
}

declare module 'mdast' {
  interface BlockContentMap {
    blockTex: BlockTex
    footnotex: Footnote
  }
  interface PhrasingContentMap {
    inlineTex: InlineTex
    reference: FootnoteMark
    citation: Citation
  }
  // Inherits nothing from the maps above, so every node is repeated.
  interface RootContentMap {
    blockTex: BlockTex
    footnotex: Footnote
    inlineTex: InlineTex
    reference: FootnoteMark
    citation: Citation
  }
}
