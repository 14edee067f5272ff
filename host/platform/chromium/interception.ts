import { FILES_PATH, FILES_SCHEME } from '@shared/config/addresses'
import { isQuickPicture } from '@shared/html/quickPicture'
import PQueue from 'p-queue'
import type { CDPSession, Protocol } from 'puppeteer-core'
import type { HeaderList, HeaderRewriter } from '../web'
import { ORIGIN } from './loopbackServer'

type Paused = Protocol.Fetch.RequestPausedEvent

const isOwn = (url: string) => url.startsWith(`${ORIGIN}/`)

function toEntries(headers: HeaderList): Protocol.Fetch.HeaderEntry[] {
  return Object.entries(headers).flatMap(([name, values]) =>
    [values].flat().map((value) => ({ name, value })),
  )
}

async function intercept(
  session: CDPSession,
  patterns: Protocol.Fetch.RequestPattern[],
  answer: (paused: Paused) => Promise<unknown>,
): Promise<void> {
  session.on('Fetch.requestPaused', (paused) => {
    const { requestId } = paused
    answer(paused)
      .catch(() => session.send('Fetch.failRequest', { requestId, errorReason: 'Failed' }))
      // The page has given the request up.
      .catch(() => {})
  })
  await session.send('Fetch.enable', { patterns })
}

/** One message has to hold it, in base64, and one of 100 MB ends the browser. */
const LARGEST_BODY = 70_000_000
const LARGEST_PICTURE = 50_000_000
/** The page passes it on to where it is drawn, and stands still meanwhile. */
const LARGEST_DRAWING = 10_000_000
/** The browser takes no click while it makes a message. */
const PIECE = 500_000

async function readBody(session: CDPSession, requestId: string, largest: number): Promise<Buffer> {
  const { stream: handle } = await session.send('Fetch.takeResponseBodyAsStream', { requestId })
  const chunks: Buffer[] = []
  try {
    for (let size = 0; size < largest;) {
      const { data, base64Encoded, eof } = await session.send('IO.read', { handle, size: PIECE })
      const chunk = Buffer.from(data, base64Encoded ? 'base64' : 'utf8')
      chunks.push(chunk)
      size += chunk.length
      if (eof) return Buffer.concat(chunks)
    }
  } finally {
    await session.send('IO.close', { handle })
  }
  throw new Error('The response is too large')
}

/** Answers with a picture that the page can show itself, unless making it takes too long. Both are `data:` addresses. */
export type StillPicture = (address: string) => Promise<string | undefined>

/** The page stands still while it takes a large one, and would do so for many at once. */
const toDraw = new PQueue({ concurrency: 1 })

/** An entry may show any picture of the web, and one that takes long to draw would freeze the window. */
async function checkPicture(
  page: CDPSession,
  { requestId, ...response }: Paused,
  stillPicture: StillPicture,
) {
  const { responseStatusCode: responseCode = 0, responseHeaders = [] } = response
  const { url } = response.request
  const hasContent = responseCode >= 200 && (responseCode < 300 || responseCode >= 400)
  const isDrawing = responseHeaders.some(
    ({ name, value }) => /^content-type$/i.test(name) && /svg/i.test(value),
  )
  // The media store has looked at its photos, but cannot draw.
  const isKnown = isOwn(url) && !(isDrawing && url.startsWith(ORIGIN + FILES_PATH))
  if (!hasContent || isKnown) return page.send('Fetch.continueRequest', { requestId })
  let body = await readBody(page, requestId, isDrawing ? LARGEST_DRAWING : LARGEST_PICTURE)
  if (isDrawing || !isQuickPicture(body)) {
    const type = isDrawing ? 'svg+xml' : 'png'
    const picture = body
    // What was asked for last is being looked at.
    const priority = performance.now()
    const still = await toDraw.add(
      () => stillPicture(`data:image/${type};base64,${picture.toString('base64')}`),
      { priority },
    )
    body = Buffer.from(still?.split(',')[1] ?? '', 'base64')
  }
  return page.send('Fetch.fulfillRequest', {
    requestId,
    responseCode,
    // What arrives here is unpacked.
    responseHeaders: responseHeaders.filter(({ name }) => !/^content-(?:enc|len)/i.test(name)),
    body: body.toString('base64'),
  })
}

/**
 * Leads `rideva-files://` to the loopback server, and keeps the top frame on its own origin. A file is prepared
 * first: the browser asks one server for six things at once, so six slow pictures would hold up all else.
 */
export function routePageRequests(
  page: CDPSession,
  topFrameId: string,
  prepareFile: (url: string) => Promise<boolean>,
  stillPicture: StillPicture,
): Promise<void> {
  const patterns = [
    { urlPattern: `${FILES_SCHEME}*` },
    { resourceType: 'Document' as const },
    { urlPattern: 'http*', resourceType: 'Image' as const, requestStage: 'Response' as const },
  ]
  return intercept(page, patterns, async (paused) => {
    if (paused.responseStatusCode || paused.responseErrorReason) {
      return checkPicture(page, paused, stillPicture)
    }
    const { requestId, request, resourceType, frameId } = paused
    const { url } = request
    const isTopNavigation = resourceType === 'Document' && frameId === topFrameId
    if (isTopNavigation && (!isOwn(url) || url.startsWith(ORIGIN + FILES_PATH))) {
      return page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    }
    if (!url.startsWith(FILES_SCHEME)) return page.send('Fetch.continueRequest', { requestId })
    if (!(await prepareFile(url))) {
      return page.send('Fetch.fulfillRequest', { requestId, responseCode: 404 })
    }
    return page.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 307,
      responseHeaders: toEntries({
        Location: ORIGIN + FILES_PATH + url.slice(FILES_SCHEME.length),
      }),
    })
  })
}

async function rewriteResponse(browser: CDPSession, paused: Paused, rewriter: HeaderRewriter) {
  const { requestId, responseStatusCode: responseCode = 200, responseHeaders = [] } = paused
  const received: Record<string, string[]> = {}
  for (const { name, value } of responseHeaders) (received[name.toLowerCase()] ??= []).push(value)

  // Only a fulfilled response has its new headers honoured, but fulfilling buffers a stream, and makes a
  // whole of a body that broke off.
  const allowed = received['access-control-allow-origin']?.[0] ?? ''
  if (['*', ORIGIN].includes(allowed)) return browser.send('Fetch.continueRequest', { requestId })
  const isBodiless = 'location' in received && responseCode >= 300 && responseCode < 400
  const body = isBodiless ? Buffer.alloc(0) : await readBody(browser, requestId, LARGEST_BODY)
  // What a compressed body unfolds to is as long as it likes.
  const promised = Number(received['content-encoding'] ? 0 : received['content-length']?.[0])
  if (!isBodiless && body.length < promised) throw new Error('The response broke off')
  return browser.send('Fetch.fulfillRequest', {
    requestId,
    responseCode,
    responseHeaders: toEntries(rewriter.response(received)),
    body: body.toString('base64'),
  })
}

/** Rewrites the headers of script requests. On the browser's session it covers workers too. */
export function rewriteHeaders(browser: CDPSession, rewriter: HeaderRewriter): Promise<void> {
  const patterns = (['XHR', 'Fetch'] as const).map((resourceType) => ({ resourceType }))
  return intercept(browser, patterns, (paused) => {
    const { requestId, request, responseStatusCode, responseErrorReason } = paused
    if (responseStatusCode) return rewriteResponse(browser, paused, rewriter)
    const isOutside = !isOwn(request.url) && request.url.startsWith('http')
    const headers = !responseErrorReason && isOutside && rewriter.request(request.headers)
    if (!headers) return browser.send('Fetch.continueRequest', { requestId })
    return browser.send('Fetch.continueRequest', {
      requestId,
      headers: toEntries(headers),
      interceptResponse: true,
    })
  })
}
