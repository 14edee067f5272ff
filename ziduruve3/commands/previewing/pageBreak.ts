/** As the view form writes it. */
export const PAGE_BREAK = '<div class="pageBreak"></div>'
