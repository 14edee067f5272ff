import { bridge } from '@window/services/host/bridge'
import type { Persistence } from 'firebase/auth'

/**
 * Keeps the signed-in user in the host's encrypted settings: the refresh token in it opens the account
 * to whoever reads it. The SDK asks for these members of a class.
 */
class HostPersistence {
  static readonly type = 'LOCAL'
  readonly type = HostPersistence.type
  /** Has the SDK bring over what the browser's database still holds, and remove it there. */
  readonly _shouldAllowMigration = true

  async _isAvailable(): Promise<boolean> {
    return true
  }

  async _set(key: string, val: unknown): Promise<void> {
    await bridge.invoke('renderer->main:saveToStore', JSON.stringify({ key, val }))
  }

  async _get(key: string): Promise<unknown> {
    return (await bridge.invoke('renderer->main:retrieveFromStore', key)) ?? null
  }

  _remove(key: string): Promise<void> {
    return this._set(key, null)
  }

  /** There is one window, so nobody else changes it. */
  _addListener(): void {}
  _removeListener(): void {}
}

export const hostPersistence: Persistence = HostPersistence
