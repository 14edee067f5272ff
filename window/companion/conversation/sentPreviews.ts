import { useEventListener } from '@vueuse/core'
import { shallowReactive } from 'vue'
import { fieldsOf, listOf, matching, textOf } from '../core/checks'
import { INLINE_IMAGE, MAX_ATTACHMENTS } from '../core/records'

const STORED_MESSAGES = 12

export interface Thumbnail {
  name: string
  src: string
}

/** The last messages with images of each conversation, by its key in the storage. */
const latest = new Map<string, [string, Thumbnail[]][]>()

/** Only as the window goes, as it does for the lock: to write that many images holds it up. */
export function storeSentPreviews(storage: Storage) {
  for (const [key, messages] of latest) {
    for (let first = 0; first < messages.length; first++) {
      try {
        storage.setItem(key, JSON.stringify(Object.fromEntries(messages.slice(first))))
        break
      } catch {
        // The storage is full.
      }
    }
  }
}

useEventListener('pagehide', () => storeSentPreviews(sessionStorage))

function thumbnailsOf(list: unknown): Thumbnail[] {
  return listOf(list)
    .map(fieldsOf)
    .map(({ name, src }) => ({ name: textOf(name) ?? '', src: matching(src, INLINE_IMAGE) ?? '' }))
    .filter(({ src }) => src)
    .slice(0, MAX_ATTACHMENTS)
}

function readStored(storage: Storage, key: string): [string, Thumbnail[]][] {
  try {
    return Object.entries(fieldsOf(JSON.parse(storage.getItem(key) ?? '{}')))
      .map(([id, list]): [string, Thumbnail[]] => [id, thumbnailsOf(list)])
      .filter(([, thumbnails]) => thumbnails.length > 0)
  } catch {
    storage.removeItem(key)
    return []
  }
}

/** What the user attached, by message id, to be shown until the service has previews of its own. */
export function createSentPreviews(storage: Storage = sessionStorage) {
  const sentPreviews = shallowReactive(new Map<string, Thumbnail[]>())
  const sentAudioNames = shallowReactive(new Map<string, string[]>())
  let key = ''

  function forget() {
    sentPreviews.clear()
    sentAudioNames.clear()
  }

  function loadSentPreviews(driveId: string, conversationId: string) {
    key = `rideva_zuzo_sent_previews:${driveId}:${conversationId}`
    forget()
    for (const [id, thumbnails] of latest.get(key) ?? readStored(storage, key)) {
      sentPreviews.set(id, thumbnails)
    }
  }

  function add(messageId: string, thumbnails: Thumbnail[], audioNames: string[]) {
    sentAudioNames.set(messageId, audioNames)
    if (thumbnails.length === 0) return
    sentPreviews.set(messageId, thumbnails)
    latest.set(key, [...sentPreviews].slice(-STORED_MESSAGES))
  }

  function clearSentPreviews() {
    forget()
    latest.delete(key)
    storage.removeItem(key)
  }

  return { sentPreviews, sentAudioNames, add, forget, loadSentPreviews, clearSentPreviews }
}

export type SentPreviews = ReturnType<typeof createSentPreviews>
