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

/** Turns a document into print or a Word file in the preview page that `frame` shows, or soon will. */
export function useExporterFrame(frame: Readonly<Ref<HTMLIFrameElement | null>>) {
  let receivePart: ((base64: string) => void) | undefined

  const { commands } = useFrame<PreviewFrameCommands, PreviewMessage>(frame, {
    docx: ({ base64 }) => receivePart?.(base64),
    resFetcher: ({ requestId }, page) => page.resFetched(requestId, '', -1, -1),
  })

  async function configuredPage(): Promise<PreviewFrameCommands> {
    const limit = { timeout: READY_TIMEOUT_MS, throwOnTimeout: true }
    const page = await until(commands).toBeTruthy(limit)
    page.configureViewerLook('#00687b', 'light', false, 0)
    page.configureViewerText('sans-serif', 12, 'm', 1.5, false)
    page.injectCssRules(PRINT_RULES)
    return page
  }

  /** Of the JSON text of a list of `PreviewPage`. Gives the function that opens the system's print dialog. */
  async function preparePrint(pages: string): Promise<() => void> {
    await (await configuredPage()).setupText(pages, 'pages', {})
    if (frame.value?.contentDocument) await untilPrintable(frame.value.contentDocument)
    return () => frame.value?.contentWindow?.print()
  }

  /** Gives the file as base64, in parts. */
  async function makeDocx(pages: string): Promise<string[]> {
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
    return parts
  }

  return { preparePrint, makeDocx }
}
