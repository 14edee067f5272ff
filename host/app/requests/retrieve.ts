/*
 * Answers a page's questions about the system, the window and the configuration by looking a name
 * up in a table of functions. They run at request time, so they see the window that is open then,
 * or none.
 */
import type { Retrievable } from '@shared/channels/app'
import { z } from 'zod'
import type { HostContext } from '../context'
import type { MainWindow } from '../window/mainWindow'
import { coreLocation } from './location'

/**
 * Ties the table to the shared type: a name added to Retrievable without an answer here fails to
 * compile.
 */
type Answers = { [K in keyof Retrievable]: () => Retrievable[K] | Promise<Retrievable[K]> }

export function registerRetrieveChannels(
  { channels, platform, secrets }: HostContext,
  mainWindow: MainWindow,
  httpPort: number,
): void {
  const { app, biometrics, location, spelling } = platform
  const isMac = app.os === 'darwin'

  const answers: Answers = {
    platform: () => app.os,
    httpPort: () => httpPort,
    hasTouchId: () => isMac && biometrics.hasTouchId(),
    hasPassport: () => app.os === 'win32' && biometrics.hasWindowsHello(),
    googleApiKey: () => secrets.googleApiKey,
    mapTilerKey: () => secrets.mapTilerKey,
    googleAnalyticsSecret: () => secrets.googleAnalyticsSecret,
    macOSLocationStatus: () => (isMac ? location.status() : null),
    location: () => (isMac ? coreLocation(location) : null),
    isDocumentEdited: () => isMac && mainWindow.current?.isDocumentEdited(),
    // Without a window there is nothing to ask, and callers still get a list.
    availableSpellCheckerLanguages: () => (mainWindow.current ? spelling.availableLanguages() : []),
    spellCheckerLanguages: () => (mainWindow.current ? spelling.languages() : []),
  }

  // Object.hasOwn keeps inherited names such as 'toString' from being called as answers. They give
  // null, like any unknown name.
  channels.handle('renderer->main:retrieve', { argument: z.string(), failure: null }, (key) =>
    Object.hasOwn(answers, key) ? answers[key as keyof Answers]() : null,
  )
  channels.handle(
    'renderer->main:getCursorContentPoint',
    { argument: z.unknown(), failure: null },
    () => mainWindow.current?.cursorPoint() ?? null,
  )
}
