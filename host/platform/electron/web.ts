/*
 * Connects Electron's session and IPC to the host: it answers the page's calls, decides on new
 * windows and permissions, serves the application's schemes and rewrites headers. `createWeb` has
 * to run before Electron is ready, as schemes gain privileges only until then, whereas
 * `connectBridge` and `rewriteHeaders` use the default session, which exists only afterwards.
 * `connectBridge` can run once, since Electron refuses a second handler for a channel.
 */
import { PAGES_URL } from '@shared/config/addresses'
import {
  app,
  ipcMain,
  protocol,
  session,
  type IpcMainEvent,
  type IpcMainInvokeEvent,
} from 'electron'
import type { BridgeHost, Web } from '../web'
import { IPC, type InvokeOutcome } from './ipc'

const SERVICE_TRAFFIC = { urls: ['http://*/*', 'https://*/*'] }

export const isOwnPage = (url: string) => url.startsWith(PAGES_URL)

/**
 * `senderFrame` is null once the frame has gone; the first comparison then fails and its address
 * is not read.
 */
function isFromTopFrame({ sender, senderFrame }: IpcMainEvent | IpcMainInvokeEvent): boolean {
  return senderFrame === sender.mainFrame && isOwnPage(senderFrame.url)
}

function connectBridge(host: BridgeHost): void {
  ipcMain.handle(IPC.invoke, async (event, channel, argument): Promise<InvokeOutcome> => {
    if (!isFromTopFrame(event)) return { error: 'Refused a call from a frame' }
    return host.invoke(channel, argument).then(
      (result) => ({ result }),
      (error) => ({ error: error instanceof Error ? error.message : String(error) }),
    )
  })
  ipcMain.on(
    IPC.send,
    (event, signal, payload) => isFromTopFrame(event) && host.send(signal, payload),
  )
  ipcMain.on(IPC.openLink, (event, url) => isFromTopFrame(event) && host.openLink(url))

  app.on('web-contents-created', (_event, contents) => {
    contents.setWindowOpenHandler(({ url }) => {
      host.openLink(url)
      return { action: 'deny' }
    })
  })
  // Electron grants every permission by default, to embedded outside pages too.
  session.defaultSession.setPermissionRequestHandler((_contents, permission, answer, details) => {
    const isOwn = isOwnPage(details.requestingUrl)
    // So the microphone is granted to an own page and refused to an embedded outside one, while
    // fullscreen is granted to both.
    if (permission !== 'openExternal') return answer(isOwn || permission === 'fullscreen')
    // A frame follows a link of another scheme. Granting that would hand it to the system unchecked.
    answer(false)
    if (isOwn && 'externalURL' in details && details.externalURL) host.openLink(details.externalURL)
  })
}

export function createWeb(): Web {
  const common = { standard: true, secure: true, supportFetchAPI: true }
  protocol.registerSchemesAsPrivileged([
    { scheme: 'rideva-files', privileges: { ...common, corsEnabled: true, stream: true } },
    {
      scheme: 'rideva-assets',
      privileges: { ...common, allowServiceWorkers: true, codeCache: true },
    },
  ])
  // Takes the last character off `PAGES_URL`, as an origin carries no closing slash.
  const origin = PAGES_URL.slice(0, -1)

  return {
    origin,
    connectBridge,
    handleScheme(scheme, handler) {
      // Here the two schemes are different origins.
      const answer = async (request: Request) => {
        const { body, status, headers } = await handler(request)
        const allowing = { ...Object.fromEntries(headers), 'access-control-allow-origin': origin }
        return new Response(body, { status, headers: allowing })
      }
      // `ready` comes once, so a listener added after it would wait for good.
      if (app.isReady()) protocol.handle(scheme, answer)
      else app.once('ready', () => protocol.handle(scheme, answer))
    },
    rewriteHeaders(rewriter) {
      const { webRequest } = session.defaultSession
      // Holds the ids of requests whose headers were changed. If request 7 is changed and 8 is
      // not, only the response to 7 goes through `rewriter.response`; `delete` both asks and
      // forgets.
      const rewritten = new Set<number>()
      webRequest.onBeforeSendHeaders(SERVICE_TRAFFIC, ({ id, requestHeaders }, proceed) => {
        const headers = rewriter.request(requestHeaders)
        if (headers) rewritten.add(id)
        proceed(headers ? { requestHeaders: headers } : {})
      })
      webRequest.onHeadersReceived(SERVICE_TRAFFIC, ({ id, responseHeaders = {} }, proceed) =>
        proceed(
          rewritten.delete(id) ? { responseHeaders: rewriter.response(responseHeaders) } : {},
        ),
      )
      // A request that fails may get no response headers, and its id would stay in the set.
      webRequest.onErrorOccurred(SERVICE_TRAFFIC, ({ id }) => void rewritten.delete(id))
    },
    clearCache: () => session.defaultSession.clearCache(),
  }
}
