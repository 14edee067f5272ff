import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from '../harness'
import { loadModule } from '../journal/loadModule'

declare const captcha: { useCaptchaToken(): (action: string) => Promise<string> }

/** A captcha client whose token tells whether it got hold of the window's bridge. */
const PRYING_CLIENT = `grecaptcha = {
  ready: (callback) => callback(),
  async execute(key, { action }) {
    let reach = 'shut out'
    try { reach = typeof top.ridevaBridge } catch {}
    return [action, window.ridevaBridge ? 'has a bridge' : reach].join(', ')
  },
}`

test('the captcha script loads on demand, out of reach of the bridge', async ({ launch }) => {
  let loads = 0
  // Only the first request gets a 200, so the second token call has to meet a 500. `unref` lets
  // the process exit even if a failed assertion skips `close`.
  const server = createServer((_request, response) => {
    loads += 1
    response.writeHead(loads === 1 ? 200 : 500, { 'Content-Type': 'text/javascript' })
    response.end(PRYING_CLIENT)
  }).unref()
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const { page } = await launch({
    env: { RIDEVA_FUNCTIONS_URL: origin, RIDEVA_RECAPTCHA_SCRIPT_URL: `${origin}/api.js` },
  })
  await loadModule(page, 'window/manage/email/useCaptchaToken.ts', 'captcha')
  const token = () => page.evaluate(() => captcha.useCaptchaToken()('login'))

  expect(loads).toBe(0)
  // "shut out" survives only if reading `top` throws, as it does across origins; a readable `top`
  // lacking the bridge would give "login, undefined".
  expect(await token()).toBe('login, shut out')
  await expect(token()).rejects.toThrow('No captcha token')
  // Neither the successful call nor the failed one may leave its frame behind.
  await expect(page.locator('iframe[src="/captcha.html"]')).toHaveCount(0)
  server.close()
})
