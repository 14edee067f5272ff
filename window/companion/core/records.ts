/*
 * Turns what the service sends into records with known fields. Each normalizer gives undefined for
 * a value that is no plain object; otherwise it reads field by field, and a bad field falls back
 * to a default or is left out instead of spoiling the record. Limits on length and number are
 * applied here too, so later code need not repeat them. Fields that are not named here do not get
 * through.
 */
import {
  finiteNumber,
  ID_PATTERN,
  isPlainObject,
  listOf,
  matching,
  textOf,
  trimmedText,
  wholeNumber,
} from './checks'

export const MAX_ATTACHMENTS = 5
export const MAX_MESSAGE_LENGTH = 4000
export const REACTION_KEYS = ['hug', 'pat', 'like', 'food'] as const

const PREVIEW_URI =
  /^rideva-preview-fs:\/\/zedazev-attachments\/user_[a-zA-Z0-9_-]{1,200}\/(?:vision-\d+|\d+)\.jpg$/
const REFERENCE_ID = /^[a-zA-Z0-9_-]{1,256}$/
export const INLINE_IMAGE = /^data:image\//

export type ReactionKey = (typeof REACTION_KEYS)[number]
export type SessionVersion = string | number

/**
 * The record types are derived from the normalizers, so a field is added or changed there and the
 * types follow.
 */
export type ZuzoMessage = NonNullable<ReturnType<typeof normalizeZuzoMessage>>
export type ZuzoReaction = NonNullable<ReturnType<typeof normalizeZuzoReaction>>
export type ZuzoConversationMetadata = NonNullable<ReturnType<typeof normalizeZuzoMetadata>>

export const isReactionKey = (key: unknown): key is ReactionKey =>
  REACTION_KEYS.some((known) => known === key)

/**
 * Text is tried first, so "12" stays a text and is not turned into the number 12.
 */
const textOrNumber = (value: unknown) => textOf(value) ?? finiteNumber(value)

/**
 * Filters before it cuts, so unfit items do not use up places.
 */
function textsMatching(list: unknown, pattern: RegExp, most: number): string[] {
  return listOf(list)
    .flatMap((item) => matching(item, pattern) ?? [])
    .slice(0, most)
}

export function normalizeEmoji(value: unknown): string {
  const text = textOf(value)?.trim() ?? ''
  // Spread into whole characters, so an emoji is not split in half. The limit below counts UTF-16
  // units, of which one emoji often takes several.
  const hasControl = [...text].some((character) => character < ' ' || character === '\u007f')
  return text.length > 32 || hasControl ? '' : text
}

export function normalizeLocale(value: unknown): string {
  // The underscore form is accepted as well: "pt_BR" becomes "pt-BR". A tag like "english" fails,
  // since the first part may have only two or three letters.
  const tag = textOf(value)?.trim().replaceAll('_', '-')
  return matching(tag, /^[A-Za-z]{2,3}(?:-[A-Za-z0-9]{2,8})*$/)?.slice(0, 64) ?? ''
}

function attachmentOf(value: unknown) {
  if (!isPlainObject(value) || typeof value.kind !== 'string') return undefined
  return {
    kind: value.kind,
    name: textOf(value.name)?.slice(0, 512) ?? '',
    transcription: trimmedText(value.transcription, MAX_MESSAGE_LENGTH),
    preview: matching(value.preview, INLINE_IMAGE),
  }
}

function previewOf(value: unknown) {
  if (!isPlainObject(value)) return undefined
  const previewAttachmentUri = matching(value.previewAttachmentUri, PREVIEW_URI)
  // URL.parse gives null for an unreadable address instead of throwing, and the protocol check
  // below then drops the preview.
  const url = URL.parse(textOf(value.url) ?? '')
  // A missing expiry counts as 0 and so as long past. It is compared with the clock only here; a
  // preview can still expire after it has been accepted.
  const expiry = finiteNumber(value.expiry) ?? 0
  if (!previewAttachmentUri || url?.protocol !== 'https:' || expiry <= Date.now()) return undefined
  return { previewAttachmentUri, url: url.href, expiry }
}

function voiceOf(value: unknown) {
  if (!isPlainObject(value) || typeof value.url !== 'string') return undefined
  return { url: value.url, durationSeconds: finiteNumber(value.durationSeconds) }
}

/**
 * Only a value that is no plain object is refused. Any role but "user" becomes "assistant". The
 * lists of attachments and previews are cut before their items are checked, so a bad item does use
 * up a place: of six previews with a bad first one, four remain.
 */
export function normalizeZuzoMessage(id: string, value: unknown) {
  if (!isPlainObject(value)) return undefined
  // Type and reaction stand or fall together. With an unknown key such as "kick" both are
  // undefined, and the message is kept as an ordinary one.
  const reaction =
    value.type === 'reaction' && isReactionKey(value.reaction) ? value.reaction : undefined
  return {
    id,
    role: value.role === 'user' ? ('user' as const) : ('assistant' as const),
    text: textOf(value.text) ?? '',
    createdAt: textOrNumber(value.createdAt) ?? 0,
    sequence: finiteNumber(value.sequence) ?? 0,
    status: textOf(value.status) ?? '',
    error: textOf(value.error) ?? '',
    attachmentMetadata: listOf(value.attachmentMetadata)
      .slice(0, 20)
      .flatMap((item) => attachmentOf(item) ?? []),
    previewAttachmentUris: textsMatching(value.previewAttachmentUris, PREVIEW_URI, MAX_ATTACHMENTS),
    previewAttachments: listOf(value.previewAttachments)
      .slice(0, MAX_ATTACHMENTS)
      .flatMap((item) => previewOf(item) ?? []),
    entryIds: textsMatching(value.entryIds, REFERENCE_ID, 100),
    mediaIds: textsMatching(value.mediaIds, REFERENCE_ID, 100),
    action: matching(value.action, ID_PATTERN),
    transcription:
      trimmedText(value.transcription, MAX_MESSAGE_LENGTH) ??
      trimmedText(value.transcribedText, MAX_MESSAGE_LENGTH),
    type: reaction && ('reaction' as const),
    reaction,
    sessionVersion: textOrNumber(value.sessionVersion),
    attachmentCount: wholeNumber(value.attachmentCount),
    imageCount: wholeNumber(value.imageCount),
    voice: voiceOf(value.voice),
  }
}

/**
 * More lenient than a reaction within a message: any well-formed key is kept, even one outside
 * REACTION_KEYS, and an unreadable one becomes "unknown".
 */
export function normalizeZuzoReaction(key: string, value: unknown) {
  if (!isPlainObject(value)) return undefined
  return {
    id: `reaction_${key}`,
    type: 'reaction' as const,
    role: 'user' as const,
    reaction: matching(value.reaction, /^[a-zA-Z0-9_-]{1,64}$/) ?? 'unknown',
    createdAt: textOrNumber(value.createdAt) ?? 0,
    sessionVersion: textOrNumber(value.sessionVersion),
  }
}

export function normalizeZuzoActivity(value: unknown) {
  if (!isPlainObject(value)) return undefined
  const code = matching(value.code, /^[a-z][a-z0-9_]{0,63}$/)
  const text = trimmedText(value.text, 160)
  // An emoji alone is not enough; there must be a code or a text to show.
  if (!code && !text) return undefined
  return {
    code,
    text,
    emoji: normalizeEmoji(value.emoji) || undefined,
    version: wholeNumber(value.version, 1),
    sequence: wholeNumber(value.sequence),
  }
}

/**
 * useLiveSession compares these records as JSON to tell whether the service is still at work. A
 * field added here therefore also counts as a sign of life whenever it changes, while fields left
 * out cannot prolong the waiting.
 */
export function normalizeZuzoMetadata(value: unknown) {
  if (!isPlainObject(value)) return undefined
  return {
    status: textOf(value.status) ?? '',
    activeMessageId: textOf(value.activeMessageId) ?? '',
    statusEmoji: normalizeEmoji(value.statusEmoji) || undefined,
    activity: normalizeZuzoActivity(value.activity),
    sessionVersion: textOrNumber(value.sessionVersion),
    sentiment: finiteNumber(value.sentiment),
    rewardRevision: wholeNumber(value.rewardRevision),
    locale: normalizeLocale(value.locale) || undefined,
  }
}
