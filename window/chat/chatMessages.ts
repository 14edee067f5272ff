import { t, type MessageKey } from '@window/services/i18n'

export interface ZedazevChatMessage {
  /** Also the id of the row's element. */
  id: string
  role: 'user' | 'client'
  /** The user's plain text, or the service's Markdown. */
  message: string
  loading?: boolean
  action?: { name: 'learn' | 'linkedAccount' | 'signIn' | 'agreement' }
  entryIds?: string[]
  timestamp: number
}

export type MessageContent = Omit<ZedazevChatMessage, 'id' | 'role' | 'timestamp'>

const EXAMPLES = ['1', '2', '3a', '4'] as const

const ASK_FAILURES = new Map<string | undefined, MessageKey>([
  ['sync_drive_not_found', 'zedazev.errorInvalidSyncDriveAccount'],
  ['gpt_count_limit_exceeded', 'zedazev.errorLimit'],
  ['sync_drive_encrypted', 'zedazev.errorSyncDriveEncrypted'],
])

export const AGREEMENT_FAILURES = new Map<string | undefined, MessageKey>([
  ['invalid_sync_drive_account', 'zedazev.errorInvalidSyncDriveAccount'],
  ['sync_drive_encrypted', 'zedazev.errorSyncDriveEncrypted'],
])

let rowCount = 0

/** The time alone would not do: an answer's row and its cited entries can share a millisecond. */
export function newMessage(role: 'user' | 'client', content: MessageContent): ZedazevChatMessage {
  const timestamp = Date.now()
  return { id: `${role[0]}-${timestamp}-${++rowCount}`, role, timestamp, ...content }
}

export function greeting(): ZedazevChatMessage {
  const examples = EXAMPLES.map((number) => `- ${t(`zedazev.getStarted${number}`)}`)
  const message = `${t('zedazev.hello')} ${t('zedazev.getStarted')}\n\n${examples.join('\n')}`
  return { ...newMessage('client', { message, action: { name: 'learn' } }), id: 'intro' }
}

export function askFailure(status: string | undefined): MessageContent {
  return status === 'agreement_not_done'
    ? { message: t('zedazev.errorTnC'), action: { name: 'agreement' } }
    : { message: t(ASK_FAILURES.get(status) ?? 'zedazev.errorGeneric') }
}

/** The cited entries that no row lists yet. The service cites "none" to say that there are none. */
export function newlyCited(citedEntryIds: string[], messages: ZedazevChatMessage[]): string[] {
  const listed = new Set(messages.flatMap(({ entryIds }) => entryIds ?? []))
  const ids = [...new Set(citedEntryIds)].filter((id) => !listed.has(id))
  return ids.includes('none') ? [] : ids
}
