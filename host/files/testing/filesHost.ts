import { startMediaHost } from '@host/media/testing/mediaHost'
import type { Settings } from '@shared/config/publicConfig'
import { startFiles } from '../startFiles'

/** The media and file features on the in-memory platform, with a silenced console. */
export async function startFilesHost(settings?: Settings) {
  const host = await startMediaHost(settings)
  startFiles(host.context)
  return host
}
