/*
 * Chooses among three renderings of one syntax tree and serializes the result to an HTML string.
 * The edit form visits each top-level node and takes no title page. The view and print forms
 * receive the whole root together with the title page, which for print also selects the print
 * format.
 */
import type { ElementContent } from 'hast'
import { toHtml } from 'hast-util-to-html'
import { EditVisitor } from './html/editVisitor'
import { ScreenplayViewRenderer } from './html/viewRenderer'
import { getPrintFormat } from './print/printFormats'
import { ScreenplayPrinter, type PageSize } from './print/printer'
import type { Ruler } from './print/ruler'
import type { RootNode, TitlePage } from './syntaxTree'

/** Turns a screenplay's syntax tree into the editor, view or print form of its HTML. */
class ScreenplayConverter {
  /** Only the print form needs a ruler: it is what ties pagination to a layout engine. */
  constructor(private readonly ruler?: Ruler) {}

  /**
   * The page size matters only for print; the other modes ignore it, so its zero default is no
   * usable size for printing.
   */
  convert(
    root: RootNode,
    mode: 'edit' | 'view' | 'print',
    titlePage: TitlePage | null = null,
    pageSize: PageSize = { x: 0, y: 0 },
  ): string {
    switch (mode) {
      case 'edit':
        return toHtml(this.toEdit(root))
      case 'view':
        return toHtml(this.toView(root, titlePage))
      case 'print':
        return toHtml(this.toPrint(root, titlePage, pageSize))
    }
  }

  private toEdit(root: RootNode): ElementContent[] {
    const visitor = new EditVisitor()
    return root.children.map((node) => node.accept<ElementContent>(visitor))
  }

  private toView(root: RootNode, titlePage: TitlePage | null): ElementContent[] {
    return new ScreenplayViewRenderer().view(root, titlePage)
  }

  private toPrint(root: RootNode, titlePage: TitlePage | null, size: PageSize): ElementContent[] {
    // A converter made without a ruler still serves edit and view, and fails only when print is
    // asked for.
    if (!this.ruler) throw new Error('Dimension cannot be undefined.')
    return new ScreenplayPrinter(size, getPrintFormat(titlePage), this.ruler).print(root, titlePage)
  }
}

export { ScreenplayConverter as Converter }
