import { ExporterCommands } from './exporterCommands'
import type { DocxMode } from './model'
import { fetchExportImage } from './pictures'
import { parseDocxSections } from './reading/blocks'
import { buildWordDocument } from './writing/wordDocument'

export class DocxExporter extends ExporterCommands {
  /** Sends the view form of a document to the host as the message "docx", or rejects. */
  async export(html: string, mode: DocxMode, toc: boolean): Promise<void> {
    const askHost = (url: string) => this.resFetcher(url, 'image')
    const loadPicture = (src: string) => fetchExportImage(src, askHost)
    const base64 = await buildWordDocument(parseDocxSections(html, mode), {
      mode,
      toc,
      loadPicture,
    })
    this.sendToClientString('docx', 'base64', base64)
  }
}
