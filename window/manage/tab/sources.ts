import type { LinkedAccount } from '@shared/journal/records'
import { journalIcon } from '@window/accounts/journals/journalLook'

/** A newer service may link kinds of journal that this version cannot manage. */
export const hasKnownSource = ({ src }: LinkedAccount) => ['drive', 'sync', 'self'].includes(src)

export const sourceIcon = ({ src }: LinkedAccount) => (src ? journalIcon(src) : 'mdi-cloud')

export function journalSubtitle(journal: LinkedAccount): string {
  if (journal.src === 'drive') return journal.emailLower
  return hasKnownSource(journal) ? journal.linkedAccountId : ''
}
