/*
 * Turns raw snapshots into messages and reactions, and puts both in the order in which they are
 * shown. `messagesOf` and `reactionsOf` normalize the entries and leave out those that cannot be
 * used; `visibleItems` then filters and sorts the joined list. The id helpers tie a message to its
 * answer.
 */
import { fieldsOf } from '../core/checks'
import {
  normalizeZuzoMessage,
  normalizeZuzoReaction,
  type SessionVersion,
  type ZuzoMessage,
  type ZuzoReaction,
} from '../core/records'

export type ListItem = ZuzoMessage | ZuzoReaction

export const answerIdOf = (messageId: string) => `agent_${messageId}`

/** The id that the service will give to a message of the user. */
export function userMessageId(version: SessionVersion | undefined, clientId: string): string {
  return `user_${version}_${clientId}`
}

export const isMessage = (item: ListItem): item is ZuzoMessage => 'text' in item

export function isSoundReply(item: ListItem | undefined): item is ZuzoMessage {
  return item?.role === 'assistant' && item.status !== 'error'
}

/** Written and spoken. */
export function lettersOf(item: ListItem): number {
  // A reaction has no letters.
  if (!isMessage(item)) return 0
  const spoken = item.attachmentMetadata.map(({ transcription }) => transcription)
  return [item.text, item.transcription, ...spoken].join('').length
}

/**
 * A missing or unreadable date counts as 0, so the item sorts first and the comparison never meets
 * NaN.
 */
export const timeOf = ({ createdAt }: ListItem) => new Date(createdAt).getTime() || 0

export function messagesOf(snapshot: unknown): ZuzoMessage[] {
  return Object.entries(fieldsOf(snapshot))
    .flatMap(([id, value]) => normalizeZuzoMessage(id, value) ?? [])
    .sort((a, b) => a.sequence - b.sequence || a.id.localeCompare(b.id))
}

export function reactionsOf(snapshot: unknown): ZuzoReaction[] {
  return Object.entries(fieldsOf(snapshot)).flatMap(
    ([key, value]) => normalizeZuzoReaction(key, value) ?? [],
  )
}

/** In the order of their making, without the reactions of other sessions. */
export function visibleItems(items: ListItem[], version: SessionVersion | undefined): ListItem[] {
  // The filter makes a new array, so the sort leaves the caller's list as it was. Until a session
  // version is known, reactions of any session stay. Equal times are settled by id.
  return items
    .filter((item) => item.type !== 'reaction' || !version || item.sessionVersion === version)
    .sort((a, b) => timeOf(a) - timeOf(b) || a.id.localeCompare(b.id))
}
