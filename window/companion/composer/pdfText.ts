/*
 * Extracts the text of a PDF with pdf.js, page by page in order, and rejects when the document
 * can't be read.
 */
import { getDocument, GlobalWorkerOptions } from 'pdfjs-dist'
import workerAddress from 'pdfjs-dist/build/pdf.worker.min.mjs?worker&url'

GlobalWorkerOptions.workerSrc = workerAddress

/** The text of each page, on one line. */
export async function readPdfPages(file: Blob): Promise<string[]> {
  const loading = getDocument({ data: await file.arrayBuffer() })
  try {
    const pdf = await loading.promise
    const pages: string[] = []
    for (let number = 1; number <= pdf.numPages; number++) {
      const { items } = await (await pdf.getPage(number)).getTextContent()
      // Items without `str` carry no text; the extra blanks they leave are collapsed below.
      const words = items.map((item) => ('str' in item ? item.str : ''))
      pages.push(words.join(' ').replace(/\s+/g, ' ').trim())
    }
    return pages
  } finally {
    // Ends the loading task on failure too.
    await loading.destroy()
  }
}
