/*
 * Maps each kind of export to its icon and message keys, which are still to be translated;
 * `satisfies` has the type checker refuse a missing kind or an unknown key.
 */
import type { ExportChoices } from '@window/services/bus'
import type { MessageKey } from '@window/services/i18n'

export type ExportKind = ExportChoices['kind']

export const exportKinds = {
  print: {
    title: 'timeline.exportPdf',
    icon: 'mdi-file-pdf-box',
    progress: 'print.printingInProgress',
  },
  docx: {
    title: 'timeline.exportDocx',
    icon: 'mdi-file-word',
    progress: 'exporter.exportingInProgress',
  },
  zip: {
    title: 'timeline.exportZip',
    icon: 'mdi-zip-box-outline',
    progress: 'exporter.exportingInProgress',
  },
} satisfies Record<ExportKind, { title: MessageKey; icon: string; progress: MessageKey }>
