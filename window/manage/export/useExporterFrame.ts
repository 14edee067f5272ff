import { storedMediaPath } from '@shared/fileAddresses'
import type { PreviewFrameCommands, PreviewMessage } from '@shared/frames/preview'
import { until } from '@vueuse/core'
import { useFrame } from '@window/kit/useFrame'
import { OWN_DIRECTION } from '@window/services/ownDirection'
import type { Ref } from 'vue'
import { untilPrintable } from './printReadiness'

const READY_TIMEOUT_MS = 30_000

const SHOWN_PICTURES = 10

const PRINT_RULES = `
${OWN_DIRECTION}
.facts { unicode-bidi: isolate }
@media print {
  .markdown img.photo {
    break-inside: avoid;
    max-height: 60vh !important;
    max-width: 100% !important;
    width: auto !important;
  }
}`

export interface ExportedDocx {
  /** The file as base64. */
  parts: string[]
  /** The names of media that could not be had. */
  missing: string[]
}

/** The names of the stored media among these pictures. An entry's text may bring others, from the web. */
const mediaNames = (addresses: string[]) =>
  addresses.flatMap(
    (address) => storedMediaPath(address.replace(/\?.*/s, ''))?.segments.at(-1) ?? [],
  )

/** Turns a document into print or a Word file in the preview page that `frame` shows, or soon will. */
export function useExporterFrame(frame: Readonly<Ref<HTMLIFrameElement | null>>) {
  let receivePart: ((base64: string) => void) | undefined
  const unread: string[] = []

  const { commands } = useFrame<PreviewFrameCommands, PreviewMessage>(frame, {
    docx: ({ base64 }) => receivePart?.(base64),
    resFetcher({ requestId, url }, page) {
      unread.push(url)
      page.resFetched(requestId, '', -1, -1)
    },
  })

  async function configuredPage(): Promise<PreviewFrameCommands> {
    const limit = { timeout: READY_TIMEOUT_MS, throwOnTimeout: true }
    const page = await until(commands).toBeTruthy(limit)
    page.configureViewerLook('#00687b', 'light', false, 0)
    page.configureViewerText('sans-serif', 12, 'm', 1.5, false)
    page.injectCssRules(PRINT_RULES)
    return page
  }

  /**
   * Of the JSON text of a list of `PreviewPage`. Gives the function that opens the system's print dialog, and
   * the names of the media that are missing.
   */
  async function preparePrint(pages: string) {
    await (await configuredPage()).setupText(pages, 'pages', {})
    const document = frame.value?.contentDocument
    if (document) await untilPrintable(document)
    const undrawn = [...(document?.images ?? [])].filter((picture) => !picture.naturalWidth)
    const missing = mediaNames(undrawn.map(({ src }) => src))
    return { print: () => frame.value?.contentWindow?.print(), missing }
  }

  async function makeDocx(pages: string): Promise<ExportedDocx> {
    unread.length = 0
    const page = await configuredPage()
    await page.setupTextForExport(pages, 'pages', {
      firstPageOnly: true,
      inParts: true,
    })
    // The file's writer loads each picture itself, and only the first of these are in sight.
    const shown = [...(frame.value?.contentDocument?.images ?? [])]
    for (const picture of shown.slice(SHOWN_PICTURES)) picture.removeAttribute('src')
    const parts: string[] = []
    const isWhole = new Promise<void>((resolve) => {
      receivePart = (base64) => (base64 ? void parts.push(base64) : resolve())
    })
    await page.exportFile('docx')
    await isWhole
    return { parts, missing: mediaNames(unread) }
  }

  return { preparePrint, makeDocx }
}
