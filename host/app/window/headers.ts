import type { HeaderList, HeaderRewriter } from '../../platform/web'

function nameIn(headers: HeaderList, wanted: string): string | undefined {
  return Object.keys(headers).find((name) => name.toLowerCase() === wanted.toLowerCase())
}

function withHeader(headers: HeaderList, name: string, value: string): HeaderList {
  return { ...headers, [nameIn(headers, name) ?? name]: value }
}

/** Lets the window call services, self-hosted ones too, that know nothing of its origin. */
export function createHeaderRewriter(origin: string): HeaderRewriter {
  const allowOrigin = (headers: HeaderList) =>
    withHeader(headers, 'Access-Control-Allow-Origin', origin)
  return {
    request(headers) {
      const sender = headers[nameIn(headers, 'Origin') ?? '']
      // A sandboxed frame has the origin "null", and would be shut out by the window's own.
      return sender === origin ? allowOrigin(headers) : null
    },
    response(received) {
      const headers = withHeader(allowOrigin(received), 'Access-Control-Allow-Headers', '*')
      return nameIn(headers, 'Cache-Control')
        ? headers
        : { ...headers, 'Cache-Control': 'max-age=120' }
    },
  }
}
