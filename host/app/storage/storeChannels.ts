/*
 * Gives the page access to the settings and to the sealing of passphrases. Passphrases are not
 * stored here: the page gets them back sealed, as base64, and hands that in again to have them
 * opened.
 */
import { z } from 'zod'
import { jsonText } from '../channels'
import type { HostContext } from '../context'
import { seal, unseal } from './seal'
import type { SettingsStore } from './settingsStore'

export function registerStoreChannels({ channels, secrets }: HostContext, store: SettingsStore) {
  // Zero is kept, but false, null and an empty string delete the key, so retrieving it then gives
  // undefined.
  channels.handle(
    'renderer->main:saveToStore',
    { argument: jsonText(z.object({ key: z.string(), val: z.unknown().optional() })) },
    ({ key, val }) => (val || val === 0 ? store.set(key, val) : store.delete(key)),
  )
  channels.handle(
    'renderer->main:retrieveFromStore',
    { argument: z.string(), failure: undefined },
    (key) => store.get(key),
  )
  channels.handle(
    'renderer->main:protectPassphrase',
    { argument: z.string(), failure: null },
    (passphrase) => seal(secrets.passphraseKey, passphrase).toString('base64'),
  )
  channels.handle(
    'renderer->main:unprotectPassphrase',
    { argument: z.string(), failure: null },
    (sealed) => unseal(secrets.passphraseKey, Buffer.from(sealed, 'base64')),
  )
}
