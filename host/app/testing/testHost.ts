/*
 * Starts the host as a whole on the in-memory platform and returns short calls into it, which go
 * through the bridge as a page's would. Each host is told to quit when its test ends, so
 * startTestHost must be called within a running test.
 */
import { temporaryFolder } from '@host/disk/testing/temporaryFolder'
import type { ArgumentOf, RequestChannel } from '@shared/channels/table'
import { resolveConfig, type Settings } from '@shared/config/publicConfig'
import { onTestFinished } from 'vitest'
import { MemoryPlatform, type MemoryOptions } from '../../platform/memory/memoryPlatform'
import type { HostContext } from '../context'
import { startHost } from '../startHost'

interface TestHostOptions extends Partial<MemoryOptions> {
  settings?: Settings
  features?: ((context: HostContext) => void)[]
}

/** The whole application layer, started on the in-memory platform. */
export async function startTestHost({
  settings = {},
  features = [],
  ...options
}: TestHostOptions = {}) {
  // A folder among the options replaces the temporary one, so a second host can start on the data
  // of the first.
  const platform = new MemoryPlatform({ userDataFolder: temporaryFolder(), ...options })
  const config = resolveConfig(settings, { version: '0.0.0', build: 'linux' })
  // The in-memory credential store would not outlast a restart.
  await startHost({
    platform,
    config,
    features,
    settings: { ...settings, RIDEVA_KEY_STORE: 'file' },
  })
  const bridge = platform.bridge!

  function quit() {
    platform.app.quit()
    // The promise is there once quit has been called. Awaiting it lets a test look at what
    // quitting left behind.
    return platform.quitting!
  }
  onTestFinished(quit)

  const invoke = <C extends RequestChannel>(channel: C, argument: ArgumentOf<C>) =>
    bridge.invoke(channel, argument)

  return {
    platform,
    bridge,
    quit,
    invoke,
    window: platform.windows[0]!,
    handle: (command: ArgumentOf<'renderer->main:handle'>) =>
      invoke('renderer->main:handle', command),
    retrieve: (key: string) => bridge.invoke('renderer->main:retrieve', key),
    // The channel takes JSON text, which drops an undefined value, so saving undefined deletes the
    // key.
    save: (key: string, val: unknown) =>
      invoke('renderer->main:saveToStore', JSON.stringify({ key, val })),
  }
}
