/*
 * Runs the actual start of the media feature on a test context, so that tests reach it as the
 * window does: by its channels and by its file scheme. The helpers share that one context, and
 * `pick` and `attach` also write to a store on it directly. A small web server stands in for
 * remote files. Spies and server are undone by hooks of the running test, so both have to be
 * started from within one.
 */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join, relative } from 'node:path'
import { Readable } from 'node:stream'
import { createTestContext } from '@host/app/testing/testContext'
import { temporaryFolder } from '@host/disk/testing/temporaryFolder'
import type { PersistRequest } from '@shared/channels/media'
import type { Settings } from '@shared/config/publicConfig'
import { onTestFinished, vi } from 'vitest'
import { editorSegments } from '../folders'
import { MediaStore } from '../mediaStore'
import { startMedia } from '../startMedia'

export const LOCAL = ['mediaFilesV1', 'default']

/**
 * Returns the path, so that a call can stand wherever a path is wanted.
 */
export function writeFileAt(path: string, content: string | Uint8Array): string {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
  return path
}

export function temporaryFile(name: string, content: string | Uint8Array = ''): string {
  return writeFileAt(join(temporaryFolder(), name), content)
}

/** The files under a folder, at any depth, with "/" in their sorted names. */
export function filesUnder(folder: string): string[] {
  // A folder that was never made counts as empty, where reading it would throw.
  if (!existsSync(folder)) return []
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => !entry.isDirectory())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
    .sort()
}

/** The media feature on the in-memory platform, with a silenced console. */
export async function startMediaHost(settings: Settings = {}) {
  // Set before the media starts, so that messages of the start are silenced too.
  const spies = (['log', 'error'] as const).map((level) =>
    vi.spyOn(console, level).mockReturnValue(),
  )
  onTestFinished(() => spies.forEach((spy) => spy.mockRestore()))
  const context = createTestContext(settings)
  await startMedia(context)

  const at = (...segments: string[]) => join(context.userDataFolder, ...segments)
  const invoke = (verb: string, argument?: unknown) =>
    context.channels.invoke(`renderer->main:${verb}`, argument)
  // The request is spread last, so a `baseFolder` of its own replaces the default.
  const persist = (verb: string, request: Partial<PersistRequest>) =>
    invoke(verb, JSON.stringify({ baseFolder: 'userData', ...request }))

  async function request(address: string, init: RequestInit): Promise<Response> {
    const handler = context.platform.schemes.get('rideva-files')
    if (!handler) throw new Error('The scheme has no handler')
    return handler(new Request(`rideva-files://${address}`, init))
  }
  const get = (address: string, headers: Record<string, string> = {}) =>
    request(address, { headers })

  // Not the object that `startMedia` made for itself, but one on the same context.
  const store = new MediaStore(context)
  /** Puts a file where picked ones wait for their entry. */
  function pick(name: string, content: string | Uint8Array): Promise<void> {
    const bytes = Readable.from([Buffer.from(content)])
    return store.write('draftFiles', editorSegments(name), bytes)
  }

  return {
    context,
    at,
    pick,
    invoke,
    persist,
    get,
    /** Whether an element of the page may show the file. */
    isShown: async (address: string) => (await request(address, { method: 'HEAD' })).ok,
    textAt: async (address: string) => (await get(address)).text(),
    files: (...segments: string[]) => filesUnder(at(...segments)),
    // All paths of one call form a single answer, so two dialogs need two calls.
    choose: (...paths: string[]) => void context.platform.dialogAnswers.push(paths),
    /** Stores a file as saving an entry does. */
    async attach(name: string, content: string | Uint8Array, prefixes = LOCAL) {
      await pick('picked', content)
      const request = { prefixes, name, newPath: 'rideva-files://editor/picked' }
      const stored = await persist('moveFromEditorToIncomingPersistedFile', request)
      // Only after a successful move. If the channel answers with a falsy value, the draft is not
      // deleted here.
      if (stored) await store.delete('draftFiles', editorSegments('picked'))
      return stored
    },
  }
}

export type MediaHost = Awaited<ReturnType<typeof startMediaHost>>

/** Serves the files by path on loopback. "/cut" breaks off in mid-body; others are not found. */
export async function serve(files: Record<string, string | Uint8Array>) {
  // Handed out while it still grows, in order of arrival; requests that are cut off or not found
  // are in it, too.
  const requests: IncomingMessage[] = []
  const server = createServer((request, response) => {
    requests.push(request)
    if (request.url === '/cut') {
      // Announces 1000 bytes, sends 4, and destroys the connection only once these are written:
      // the client gets a good status first and fails while it reads the body.
      response.writeHead(200, { 'Content-Length': 1000 }).write('half', () => response.destroy())
      return
    }
    const { url = '' } = request
    if (url.endsWith('.html')) response.setHeader('Content-Type', 'text/html; charset=utf-8')
    // Compared with undefined, so that an empty file is still served with 200.
    response.writeHead(files[url] === undefined ? 404 : 200).end(files[url])
  })
  // Port 0 has the system pick a free one, which `address()` can tell only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  // Closing alone would leave busy connections open.
  onTestFinished(() => void server.close().closeAllConnections())
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, requests }
}
