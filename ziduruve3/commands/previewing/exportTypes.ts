import type { PreviewOptions } from '@shared/frames/preview'
import type { GenericCommands } from '../../bridge/generic'
import type { PreviewResult } from './reading'

/** An export that may ask the host for pictures. */
export interface RunningExporter {
  resFetched(requestId: string, data: string, width: number, height: number): void
}

export interface ExportJob {
  /** The view form of the document. */
  result: PreviewResult
  options: PreviewOptions
  /** Sends the finished file to the host. */
  bridge: GenericCommands
  /** Has the host's "resFetched" answers passed to this exporter. */
  passAnswersTo(exporter: RunningExporter): void
}

/** The kinds of file that the preview exports. Each row loads its writer on first use. */
export const exportTypes = new Map<string, (job: ExportJob) => Promise<void>>([
  ['docx', exportDocx],
  ['fdx', (job) => exportScreenplay(job, 'fdx')],
  ['fountain', (job) => exportScreenplay(job, 'fountain')],
])

async function exportDocx({ result, options, passAnswersTo }: ExportJob) {
  const { DocxExporter } = await import('../../wordexport/docxExporter')
  const exporter = new DocxExporter()
  passAnswersTo(exporter)
  const mode = result.previewType === 'markdown' ? 'word' : 'screenplay'
  await exporter.export(result.html, mode, Boolean(options.toc), options.inParts)
}

async function exportScreenplay({ result, bridge }: ExportJob, type: 'fdx' | 'fountain') {
  const { formatScreenplay } = await import('./screenplay')
  bridge.sendToClientString(type, 'val', formatScreenplay(result, type))
}
