import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { Received, Refusal, type Handler } from './exchange'
import { Faults, matches, type Fault, type Matcher } from './faults'

/** The loopback server that all stand-ins share. */
export class StandInServer {
  readonly faults = new Faults()
  /** Everything that was received, in order, whether it was served or not. */
  readonly requests: Received[] = []
  /** For a stand-in that speaks WebSocket. */
  readonly http = createServer((incoming, outgoing) => {
    this.serve(incoming, outgoing).catch(() => outgoing.destroy())
  })
  /** The HTTP server lets go of a connection that has become a WebSocket, but waits for its end. */
  private readonly sockets = new Set<Socket>()
  private readonly routes: { method: string; path: string | RegExp; handler: Handler }[] = []

  static async start(): Promise<StandInServer> {
    const server = new StandInServer()
    // Closing an idle connection just as a client reuses it would be a fault that nobody ordered.
    server.http.keepAliveTimeout = 0
    server.http.on('connection', (socket) => {
      server.sockets.add(socket.once('close', () => server.sockets.delete(socket)))
    })
    await once(server.http.listen(0, '127.0.0.1'), 'listening')
    return server
  }

  get origin(): string {
    return `http://127.0.0.1:${(this.http.address() as AddressInfo).port}`
  }

  /** A later route for the same path takes the place of an earlier one. */
  route(method: string, path: string | RegExp, handler: Handler): void {
    this.routes.unshift({ method, path, handler })
  }

  received(matcher: Matcher): Received[] {
    return this.requests.filter((request) => matches(matcher, request))
  }

  async close(): Promise<void> {
    this.http.close()
    for (const socket of this.sockets) socket.destroy()
    await once(this.http, 'close')
  }

  private async serve(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const { method = 'GET', url = '/', headers } = incoming
    // A plain web server knows nothing of the window.
    if (!/\.(html|json)$/.test(url)) outgoing.setHeader('Access-Control-Allow-Origin', '*')
    outgoing.setHeader('Access-Control-Expose-Headers', '*')
    if (method === 'OPTIONS') {
      outgoing.setHeader('Access-Control-Allow-Methods', '*')
      outgoing.setHeader('Access-Control-Allow-Headers', '*, Authorization')
      return void outgoing.end()
    }
    const request = new Received(method, new URL(url, this.origin), headers, await buffer(incoming))
    this.requests.push(request)

    const fault = this.faults.take(request)
    if (fault?.kind === 'drop') return this.cut(outgoing)
    if (fault?.kind === 'stall') await fault.wait()
    if (fault?.kind === 'repeat') await this.answer(request)
    const response = await this.respond(request, fault)
    const isLost = fault?.kind === 'stall' ? fault.losesAnswer : fault?.kind === 'loseAnswer'
    if (isLost) return this.cut(outgoing)
    outgoing.writeHead(response.status, Object.fromEntries(response.headers))
    outgoing.end(Buffer.from(await response.arrayBuffer()))
  }

  private async respond(request: Received, fault?: Fault): Promise<Response> {
    if (fault?.kind === 'fail') {
      return Response.json({ status: fault.reason }, { status: fault.code })
    }
    if (fault?.kind !== 'odd') return this.answer(request)
    const served = async () => (await this.answer(request)).json()
    const reply = await fault.reply(served)
    return reply instanceof Response ? reply : Response.json(reply)
  }

  /** Breaks off in mid-answer: a browser silently repeats a request that got no byte at all. */
  private cut(outgoing: ServerResponse): void {
    outgoing.writeHead(200, { 'Content-Length': 2 })
    outgoing.write('{', () => outgoing.destroy())
  }

  private async answer(request: Received): Promise<Response> {
    try {
      for (const { method, path, handler } of this.routes) {
        const match =
          typeof path === 'string' ? path === request.path && [] : path.exec(request.path)
        if (method !== request.method || !match) continue
        const result = await handler(request, match.slice(1).map(decodeURIComponent))
        return result instanceof Response ? result : Response.json(result ?? {})
      }
      throw new Refusal('no_such_route', 404)
    } catch (error) {
      if (error instanceof Refusal) {
        return Response.json({ status: error.reason }, { status: error.code })
      }
      console.error(`The stand-in failed at ${request.path}`, error)
      return Response.json({ status: 'error' }, { status: 500 })
    }
  }
}
