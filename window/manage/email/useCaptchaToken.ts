import { config, isConfigured } from '@window/services/config'

const TIMEOUT_MS = 30_000

function askFrame(frame: HTMLIFrameElement, action: string): Promise<unknown> {
  const { scriptUrl, v3SiteKey: siteKey } = config.recaptcha
  const { port1, port2 } = new MessageChannel()
  // A sandboxed page has no origin to address; the request holds nothing secret.
  const ask = () => frame.contentWindow?.postMessage({ scriptUrl, siteKey, action }, '*', [port2])
  frame.addEventListener('load', ask, { once: true })

  return new Promise((resolve) => {
    port1.onmessage = ({ data }) => resolve(data)
    setTimeout(resolve, TIMEOUT_MS)
  }).finally(() => port1.close())
}

/**
 * The captcha service's script is downloaded code. It runs only while a token is being issued, in
 * a hidden frame (which hides its badge too) that can reach neither this page nor the bridge.
 */
async function captchaToken(action: string): Promise<string> {
  if (!isConfigured(config.functionsBaseUrl)) throw new Error('No service would take the token')

  const frame = Object.assign(document.createElement('iframe'), {
    src: '/captcha.html',
    hidden: true,
  })
  frame.sandbox.add('allow-scripts')
  const answer = askFrame(frame, action)
  document.body.append(frame)
  const token = await answer
  frame.remove()

  if (typeof token !== 'string' || token === '') throw new Error('No captcha token was issued')
  return token
}

export function useCaptchaToken(): (action: string) => Promise<string> {
  return captchaToken
}
