import {
  createMediaStore,
  type MediaStore,
  type MediaStoreOptions,
} from '@shared/journal/mediaStore'
import { bridge } from './bridge'

/** The media store to hand to the entry functions in the window. */
export function hostMediaStore(options?: MediaStoreOptions): MediaStore {
  return createMediaStore((verb, json) => bridge.invoke(`renderer->main:${verb}`, json), options)
}
