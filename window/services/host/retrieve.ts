import type { Retrievable } from '@shared/channels/app'
import { bridge } from './bridge'

/** Asks the host for one value, typed by its key. */
export function retrieve<K extends keyof Retrievable>(key: K): Promise<Retrievable[K]> {
  return bridge.invoke('renderer->main:retrieve', key) as Promise<Retrievable[K]>
}
