import type { LinkedAccount } from '@shared/journal/records'

const SOURCE_ICONS = new Map([
  ['drive', 'mdi-google-drive'],
  ['sync', 'custom:cloudSync'],
  ['self', 'custom:selfCloudSync'],
])

/** A newer service may link kinds of journal that this version cannot manage. */
export const hasKnownSource = ({ src }: LinkedAccount) => SOURCE_ICONS.has(src)

export const sourceIcon = ({ src }: LinkedAccount) => SOURCE_ICONS.get(src) ?? 'mdi-cloud'

export function journalSubtitle(journal: LinkedAccount): string {
  if (journal.src === 'drive') return journal.emailLower
  return hasKnownSource(journal) ? journal.linkedAccountId : ''
}
