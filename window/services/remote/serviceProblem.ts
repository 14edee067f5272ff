import { isConfigured } from '../config'
import type { MessageKey } from '../i18n'

/** Why the service at this address did not answer. One that is not set up was never asked. */
export function serviceProblem(address: string): MessageKey {
  return isConfigured(address) ? 'error.errorMessageServerError' : 'error.errorMessageNoService'
}
