// The ways in from outside the window: sign-in return links and the arguments of a launch.
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { HostContext } from './context'
import type { MainWindow } from './window/mainWindow'

export const SIGN_IN_SCHEME = 'rideva-login'
const SIGN_IN_LINK = `${SIGN_IN_SCHEME}://done`
const JUMP_ARGUMENT = '--jump-'

/**
 * Gives the text after the prefix of the first matching argument: `--jump-search` yields "search".
 * A bare `--jump-` yields an empty string, which is not the same as null for "no such argument".
 */
export function jumpActionIn(args: string[]): string | null {
  return args.find((arg) => arg.startsWith(JUMP_ARGUMENT))?.slice(JUMP_ARGUMENT.length) ?? null
}

/**
 * Serves both the scheme links and the local callback, since only the query is read. A link that
 * cannot be parsed counts as one without a query: nothing is posted, but the window is still
 * raised. The `drive` payload is tested first, so such a link never signs anyone in.
 */
function handleSignInLink(mainWindow: MainWindow, link: string): void {
  const query = URL.canParse(link) ? new URL(link).searchParams : new URLSearchParams()
  const customToken = query.get('customToken')
  const email = query.get('email')
  if (query.get('payload') === 'drive') mainWindow.post('main->renderer:addGoogleDrive', {})
  else if (customToken && email) mainWindow.post('main->renderer:signIn', { customToken, email })
  mainWindow.raise().catch(console.error)
}

export function listenForLaunches({ platform: { app } }: HostContext, mainWindow: MainWindow) {
  app.on('openLink', (link) => {
    if (link.startsWith(SIGN_IN_LINK)) handleSignInLink(mainWindow, link)
  })
  app.on('secondLaunch', (args) => {
    console.log('Second instance')
    const link = args.find((arg) => arg.startsWith(SIGN_IN_LINK))
    // A sign-in link takes precedence over a jump action in the same arguments.
    if (link) return handleSignInLink(mainWindow, link)
    const action = jumpActionIn(args)
    if (action === null) return
    mainWindow.post('main->renderer:postOpenWinMessage', action)
    mainWindow.raise().catch(console.error)
  })
}

/** Receives sign-in returns where no link scheme is installed. Answers its port, or 0 for none. */
export async function startCallbackListener(
  { platform: { app }, onQuit }: HostContext,
  mainWindow: MainWindow,
): Promise<number> {
  if (app.isPackaged && app.os !== 'linux') return 0
  const server = createServer(({ url = '' }, response) => {
    // The request carries only a path, such as `/done?email=…`, so an origin is put before it to
    // make it parse as a URL.
    if (url.includes('/done')) handleSignInLink(mainWindow, `http://127.0.0.1${url}`)
    response.writeHead(204).end()
  })
  // Port 0 lets the system pick a free port, which `address()` can tell only once the server is
  // listening.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onQuit(async () => void server.close())
  const { port } = server.address() as AddressInfo
  console.log('Server started', port)
  return port
}
