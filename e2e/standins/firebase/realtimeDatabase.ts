/*
 * Keeps values by path and sends them over WebSockets to the clients that listen. `greet`
 * registers a connection and opens the protocol, then passes data requests to `serve`, which signs
 * the client in or out and starts or ends its listening. `set` stores a value and pushes it at
 * once to the listeners of that path. A client must authenticate before it can listen.
 */
import { randomUUID } from 'node:crypto'
import { WebSocketServer, type WebSocket } from 'ws'
import type { StandInServer } from '../frame/server'
import type { User, Users } from '../users'

interface Client {
  socket: WebSocket
  user?: User
  paths: Set<string>
}

interface Request {
  r: number
  a: string
  b: { p?: string; cred?: string }
}

/** The realtime database, as far as value listeners need it, in its client's own protocol. */
export class RealtimeDatabase {
  /** Only the paths that are listened to are kept, each with its whole value. */
  private readonly values = new Map<string, unknown>()
  private readonly clients = new Set<Client>()

  constructor(
    server: StandInServer,
    private readonly users: Users,
    private readonly mayRead: (user: User, path: string) => boolean,
  ) {
    const sockets = new WebSocketServer({ server: server.http, path: '/.ws' })
    sockets.on('connection', (socket, { headers }) => this.greet(socket, headers.host))
  }

  get connectionCount(): number {
    return this.clients.size
  }

  get listenedPaths(): string[] {
    // A path appears once for each client that listens to it.
    return [...this.clients].flatMap(({ paths }) => [...paths])
  }

  /**
   * `path` has no leading slash, and listeners are matched by the exact path: setting `a/b` tells
   * nobody who listens to `a`.
   */
  set(path: string, value: unknown): void {
    this.values.set(path, value)
    for (const client of this.clients) if (client.paths.has(path)) this.push(client, path)
  }

  private greet(socket: WebSocket, host: string | undefined): void {
    const client: Client = { socket, paths: new Set() }
    this.clients.add(client)
    socket.on('close', () => this.clients.delete(client))
    // Without a listener, an `error` event would be thrown as an exception. Terminating leads to
    // `close`, which removes the client.
    socket.on('error', () => socket.terminate())
    socket.on('message', (frame) => {
      // A bare number is a keep-alive.
      const { t: kind, d: body } = JSON.parse(String(frame))
      if (kind === 'c' && body.t === 'p') this.send(client, 'c', { t: 'o' })
      // `r` is the client's request number, returned so that it can pair the answer with its
      // request.
      if (kind === 'd') this.send(client, 'd', { r: body.r, b: { s: this.serve(client, body) } })
    })
    this.send(client, 'c', { t: 'h', d: { ts: Date.now(), v: '5', h: host, s: randomUUID() } })
  }

  private serve(client: Client, { a: action, b: body }: Request): string {
    const path = body.p?.replace(/^\//, '') ?? ''
    switch (action) {
      case 'auth':
      case 'unauth':
        // A token that is not accepted also signs out the user the client had before. A missing
        // one counts as signing out and gives `ok`.
        client.user = this.users.ofToken(body.cred)
        return client.user || !body.cred ? 'ok' : 'invalid_token'
      case 'q':
        if (!client.user || !this.mayRead(client.user, path)) return 'permission_denied'
        client.paths.add(path)
        // Runs before the status is returned, so the client receives the current value ahead of
        // the `ok`.
        this.push(client, path)
        return 'ok'
      case 'n':
        client.paths.delete(path)
        return 'ok'
      default:
        // "s" brings the client's statistics; everything else would be a write.
        return action === 's' ? 'ok' : 'permission_denied'
    }
  }

  private push(client: Client, path: string): void {
    // A path without a value is sent as null, since `JSON.stringify` would drop an undefined `d`.
    this.send(client, 'd', { a: 'd', b: { p: path, d: this.values.get(path) ?? null } })
  }

  private send({ socket }: Client, kind: 'c' | 'd', body: object): void {
    socket.send(JSON.stringify({ t: kind, d: body }))
  }
}
