import { CONFIG_ELEMENT_ID, CONFIG_PATH, resolveConfig } from '@shared/config/publicConfig'
import type { PublicConfig } from '@shared/config/publicConfig'

export { isConfigured } from '@shared/config/publicConfig'

function configText(): string | null | undefined {
  if (typeof document !== 'undefined')
    return document.getElementById(CONFIG_ELEMENT_ID)?.textContent
  if (typeof XMLHttpRequest === 'undefined') return null
  // Blocking is harmless in a worker, whereas a top-level await would drop its first messages.
  const request = new XMLHttpRequest()
  request.open('GET', CONFIG_PATH, false)
  request.send()
  return request.responseText
}

function readConfig(): PublicConfig {
  const text = configText()
  return text ? JSON.parse(text) : resolveConfig({}, { version: '0.0.0', build: 'linux' })
}

/** The record that the host serves; the unconfigured defaults where there is no host. */
export const config: PublicConfig = readConfig()
