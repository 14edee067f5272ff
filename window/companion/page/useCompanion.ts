import { inject, onScopeDispose, type InjectionKey } from 'vue'
import type { EventPayloads } from '../core/events'
import type { Companion } from './createCompanion'

export const COMPANION: InjectionKey<Companion> = Symbol('companion')

/** The page's modules, for any component inside the page. */
export function useCompanion(): Companion {
  const companion = inject(COMPANION)
  if (!companion) throw new Error('This component belongs inside the companion page')
  return companion
}

/** For the few events that only move something on screen; the listening ends with the component. */
export function useViewEvent<Type extends keyof EventPayloads>(
  type: Type,
  listener: (payload: EventPayloads[Type]) => void,
): void {
  const { events } = useCompanion()
  events.on(type, listener)
  onScopeDispose(() => events.off(type, listener))
}
