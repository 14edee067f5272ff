import type { EnvHttpProxyAgent } from 'undici'
import type { Fetch } from '../desktopPlatform'

const LOOPBACK = 'localhost,127.0.0.1,[::1]'

const proxyAddress = (...names: string[]) => {
  const address = names.map((name) => process.env[name]).find(Boolean)
  // Browsers take an address without its scheme, and ignore what is none.
  const url = address?.includes('://') ? address : `http://${address}`
  return address && URL.canParse(url) ? url : ''
}

async function createAgent(): Promise<EnvHttpProxyAgent> {
  const { EnvHttpProxyAgent } = await import('undici')
  const exceptions = process.env.no_proxy ?? process.env.NO_PROXY ?? ''
  return new EnvHttpProxyAgent({
    httpProxy: proxyAddress('http_proxy', 'HTTP_PROXY', 'all_proxy', 'ALL_PROXY'),
    httpsProxy: proxyAddress('https_proxy', 'HTTPS_PROXY', 'all_proxy', 'ALL_PROXY'),
    noProxy: exceptions.trim() === '*' ? '*' : `${exceptions},${LOOPBACK}`,
    // Many proxies open tunnels for HTTPS only.
    proxyTunnel: false,
  })
}

let agent: Promise<EnvHttpProxyAgent> | undefined

/** Node's own `fetch` ignores the proxy settings that a browser takes from the environment. */
export const proxyFetch: Fetch = async (url, init) => {
  // An object, because Node's types describe an older version of the agent.
  const options: object = { ...init, dispatcher: await (agent ??= createAgent()) }
  return fetch(url, options)
}
