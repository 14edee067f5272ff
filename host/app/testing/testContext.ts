/*
 * Builds a context for features that a test registers itself, without starting the host. The hooks
 * and listeners that a feature hands over are collected in lists, and loadPage, quit and reset run
 * them when the test asks for it. The keys are random, so sealed data can be opened again only
 * with the same context or a copy of it.
 */
import { randomBytes } from 'node:crypto'
import { temporaryFolder } from '@host/disk/testing/temporaryFolder'
import { resolveConfig, type Settings } from '@shared/config/publicConfig'
import { MemoryPlatform } from '../../platform/memory/memoryPlatform'
import { MemoryWindow } from '../../platform/memory/memoryWindow'
import type { WindowOptions } from '../../platform/window'
import { Channels } from '../channels'
import type { HostContext } from '../context'
import { WindowLock } from '../windowLock'

/** A context on the in-memory platform, for testing one feature by itself. */
export function createTestContext(settings: Settings = {}) {
  const userDataFolder = temporaryFolder()
  const posted: [channel: string, payload: unknown][] = []
  const quitHooks: ((hasFailed: boolean) => Promise<void>)[] = []
  const resetHooks: (() => Promise<void>)[] = []
  const pageListeners: (() => void)[] = []
  const window = new MemoryWindow({} as WindowOptions, () => {})
  const context = {
    platform: new MemoryPlatform({ userDataFolder }),
    userDataFolder,
    secrets: {
      version: 'test',
      encryptionKey: randomBytes(32),
      fileSystemEncryptionKey: randomBytes(32),
      fileSystemEncryptionIV: randomBytes(16),
      passphraseKey: randomBytes(32),
      googleApiKey: null,
      mapTilerKey: null,
      googleAnalyticsSecret: null,
      openDevToolKey: null,
    },
    config: resolveConfig(settings, { version: '0.0.0', build: 'linux' }),
    settings,
    channels: new Channels(),
    windowLock: new WindowLock(),
    mainWindow: () => window,
    onPageLoad: (listener) => void pageListeners.push(listener),
    // Recorded for the test to look at. No page receives it.
    post: (channel, payload) => void posted.push([channel, payload]),
    onQuit: (hook) => void quitHooks.push(hook),
    onReset: (hook) => void resetHooks.push(hook),
  } satisfies HostContext
  // The copy is shallow: a context spread from this one still adds its hooks to the same lists,
  // and quit here runs them too.
  return {
    ...context,
    posted,
    loadPage: () => pageListeners.forEach((listener) => listener()),
    // The hooks start in order but do not wait for each other, and they stay in the list for
    // another call.
    quit: (hasFailed = false) => Promise.all(quitHooks.map((hook) => hook(hasFailed))),
    reset: () => Promise.all(resetHooks.map((hook) => hook())),
  }
}
