import { config, isConfigured } from '../config'
import { http } from './http'

/** Tells the error-tracking service, where one is set up. `message` must hold nothing private. */
export function reportToErrorService(context: string, message: string): void {
  const { url, enabledReleaseStages, ...settings } = config.errorReporting
  if (!isConfigured(url) || !enabledReleaseStages.includes(settings.releaseStage)) return
  http.request('POST', url, { ...settings, context, message }).catch(() => {})
}
