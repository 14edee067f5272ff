export type PrivateScheme = 'rideva-assets' | 'rideva-files'

/**
 * `request.url` is always the scheme's own address, with the page's `Range` header if any. The method `HEAD`
 * asks to make ready what `GET` will be answered with.
 */
export type SchemeHandler = (request: Request) => Promise<Response>

export type HeaderList = Record<string, string | string[]>

/** The host's end of the bridge. A platform calls it only for the window's own top frame. */
export interface BridgeHost {
  invoke(channel: string, argument: unknown): Promise<unknown>
  send(signal: string, payload: unknown): void
  /** Also receives every attempt of a page to open a new window. */
  openLink(url: string): void
}

export interface HeaderRewriter {
  /** Null leaves the request and its response as they are. */
  request(headers: HeaderList): HeaderList | null
  response(headers: HeaderList): HeaderList
}

export interface Web {
  /** The origin under which the window sees the pages of `rideva-assets://frontend`. */
  readonly origin: string
  handleScheme(scheme: PrivateScheme, handler: SchemeHandler): void
  connectBridge(host: BridgeHost): void
  rewriteHeaders(rewriter: HeaderRewriter): void
  /** Deletes the kept copies of what was loaded, among them the pictures that entries take from the web. */
  clearCache(): Promise<void>
}
