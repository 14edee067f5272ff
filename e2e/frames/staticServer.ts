/*
 * Answers HTTP requests with files read from one folder. The server is already listening when
 * `serveFolder` resolves, so the returned origin can be used at once, and the port stays taken
 * until `close` is called.
 */
import { readFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'

export const BUILT_PAGES = join(import.meta.dirname, '../../.output/public')

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
}

export interface StaticServer {
  origin: string
  close(): Promise<void>
}

/** Serves a folder on a free loopback port. */
export async function serveFolder(folder: string): Promise<StaticServer> {
  const server = createServer(async (request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost')
    try {
      // The query is not part of `pathname`, so `/word/index.html?formatType=md` reads
      // `word/index.html`. A missing file or a folder rejects and becomes a 404.
      const body = await readFile(join(folder, pathname))
      const type = CONTENT_TYPES[extname(pathname)] ?? 'application/octet-stream'
      response.writeHead(200, { 'Content-Type': type }).end(body)
    } catch {
      response.writeHead(404).end()
    }
  })
  // The address, and with it the port chosen for 0, is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      // `server.close` calls back after the last connection has ended, so kept-alive ones are cut
      // first.
      server.closeAllConnections()
      return new Promise((resolve) => server.close(() => resolve()))
    },
  }
}
