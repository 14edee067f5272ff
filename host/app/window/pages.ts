import { readFile, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { CONFIG_ELEMENT_ID, CONFIG_PATH, type PublicConfig } from '@shared/config/publicConfig'
import { safeSegment } from '../../disk/safeSegment'
import type { SchemeHandler } from '../../platform/web'

// A self-hosted drive and the pictures of an entry can be anywhere. Code comes only from the build.
const CONTENT_SECURITY_POLICY = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "worker-src 'self' blob:",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self' data:",
  "img-src 'self' rideva-files: data: blob: https: http:",
  "media-src 'self' rideva-files: data: blob: https: http:",
  "connect-src 'self' rideva-files: data: blob: https: http: wss: ws:",
  "frame-src 'self' blob: https: http:",
  "object-src 'none'",
  "base-uri 'self'",
  "form-action 'none'",
].join('; ')

/** These pages exist to run what is not ours, so they get a sandbox in place of the policy. */
const SANDBOXED_PATHS = ['/captcha.html', '/drawing.html', '/recipes.html']

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
}

const FRAMES_PATH = '/ziduruve3/'

/** Built scripts and styles carry a hash of their content in their name. */
const HASHED_PATH = /^(\/ziduruve3)?\/assets\//

/** What a page of the window asks for and no file answers is one of the window's own routes. */
async function findFile(folder: string, pathname: string, isPage: boolean): Promise<string> {
  const segments = pathname.split('/').filter(Boolean).map(decodeURIComponent).map(safeSegment)
  const path = join(folder, ...segments)
  const stats = await stat(path).catch(() => null)
  if (stats?.isFile()) return path
  const isRoute = isPage && !pathname.startsWith(FRAMES_PATH)
  return isRoute ? join(folder, 'index.html') : join(path, 'index.html')
}

async function fromFolder(folder: string, pathname: string, isPage: boolean): Promise<Response> {
  try {
    const file = await findFile(folder, pathname, isPage)
    const headers = {
      'content-type': CONTENT_TYPES[extname(file)] ?? 'application/octet-stream',
      'cache-control': HASHED_PATH.test(pathname) ? 'max-age=31536000, immutable' : 'no-cache',
    }
    return new Response(await readFile(file), { headers })
  } catch {
    console.log(`Assets not found: ${join(folder, pathname)}`)
    // A lock that falls while an update replaces the pages would leave the window without any.
    const isWindow = isPage && !pathname.startsWith(FRAMES_PATH)
    return new Response('not_found', {
      status: 404,
      ...(isWindow && { headers: { refresh: '1' } }),
    })
  }
}

async function asPage(response: Response, configJson: string): Promise<Response> {
  const element = `<script id="${CONFIG_ELEMENT_ID}" type="application/json">${configJson}</script>`
  const html = (await response.text()).replace('</head>', () => `${element}</head>`)
  const headers = {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': CONTENT_SECURITY_POLICY,
    // Whoever keeps an entry's picture need not learn what shows it.
    'referrer-policy': 'no-referrer',
    'cache-control': 'no-store',
  }
  return new Response(html, { status: response.status, headers })
}

/**
 * The `rideva-assets` handler. A development server is proxied rather than loaded, so that its
 * pages have the same origin, policy and configuration as the built ones.
 */
export function servePages(
  folder: string,
  config: PublicConfig,
  devServer?: string,
): SchemeHandler {
  const configJson = JSON.stringify(config).replaceAll('<', '\\u003c')
  return async ({ url, headers }) => {
    const { pathname, search } = new URL(url)
    if (pathname === CONFIG_PATH) {
      return Response.json(config, { headers: { 'cache-control': 'no-store' } })
    }
    const response =
      devServer && !pathname.startsWith(FRAMES_PATH)
        ? await fetch(devServer + pathname + search, { headers })
        : await fromFolder(folder, pathname, Boolean(headers.get('accept')?.includes('text/html')))
    if (SANDBOXED_PATHS.includes(pathname)) {
      const sandboxed = {
        'content-type': 'text/html',
        'content-security-policy': 'sandbox allow-scripts',
      }
      return new Response(response.body, { status: response.status, headers: sandboxed })
    }
    const isPage = response.headers.get('content-type')?.startsWith('text/html')
    return isPage ? asPage(response, configJson) : response
  }
}
