import { reactive } from 'vue'

/** In millimetres, upright. */
export const PAPER_SIZES = {
  a3: { name: 'A3', width: 297, height: 420 },
  a4: { name: 'A4', width: 210, height: 297 },
  a5: { name: 'A5', width: 148, height: 210 },
  a6: { name: 'A6', width: 105, height: 148 },
  letter: { name: 'Letter (US)', width: 215.9, height: 279.4 },
}

type PaperSize = keyof typeof PAPER_SIZES

/** What the job forms keep from one opening to the next. */
export const lastChoices = reactive({
  paperSize: 'a4' as PaperSize,
  author: '',
  exportType: 'epub' as 'epub' | 'docx',
  /** The drives whose passphrase the user has agreed to hand to the service. */
  consentingDriveIds: [] as string[],
})
