import { shallowReactive } from 'vue'
import { fieldsOf, listOf, matching, textOf } from '../core/checks'
import { INLINE_IMAGE, MAX_ATTACHMENTS } from '../core/records'

const STORED_MESSAGES = 12

export interface Thumbnail {
  name: string
  src: string
}

function thumbnailsOf(list: unknown): Thumbnail[] {
  return listOf(list)
    .map(fieldsOf)
    .map(({ name, src }) => ({ name: textOf(name) ?? '', src: matching(src, INLINE_IMAGE) ?? '' }))
    .filter(({ src }) => src)
    .slice(0, MAX_ATTACHMENTS)
}

/** What the user attached, by message id, to be shown until the service has previews of its own. */
export function createSentPreviews(storage: Storage = sessionStorage) {
  const sentPreviews = shallowReactive(new Map<string, Thumbnail[]>())
  const sentAudioNames = shallowReactive(new Map<string, string[]>())
  let key = ''
  /** The oldest message that is stored. What a full storage has refused once, it would refuse again. */
  let firstStored = 0

  function forget() {
    sentPreviews.clear()
    sentAudioNames.clear()
    firstStored = 0
  }

  function loadSentPreviews(driveId: string, conversationId: string) {
    key = `rideva_zuzo_sent_previews:${driveId}:${conversationId}`
    forget()
    try {
      for (const [id, list] of Object.entries(fieldsOf(JSON.parse(storage.getItem(key) ?? '{}')))) {
        const thumbnails = thumbnailsOf(list)
        if (thumbnails.length > 0) sentPreviews.set(id, thumbnails)
      }
    } catch {
      storage.removeItem(key)
    }
  }

  function storeSentPreviews() {
    const entries = [...sentPreviews]
    firstStored = Math.max(firstStored, entries.length - STORED_MESSAGES)
    for (; firstStored < entries.length; firstStored++) {
      try {
        const stored = Object.fromEntries(entries.slice(firstStored))
        return storage.setItem(key, JSON.stringify(stored))
      } catch {
        // The storage is full.
      }
    }
  }

  function add(messageId: string, thumbnails: Thumbnail[], audioNames: string[]) {
    sentAudioNames.set(messageId, audioNames)
    if (thumbnails.length === 0 || sentPreviews.has(messageId)) return
    sentPreviews.set(messageId, thumbnails)
    storeSentPreviews()
  }

  function clearSentPreviews() {
    forget()
    storage.removeItem(key)
  }

  return { sentPreviews, sentAudioNames, add, forget, loadSentPreviews, clearSentPreviews }
}

export type SentPreviews = ReturnType<typeof createSentPreviews>
