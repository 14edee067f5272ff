import type { LinkedAccount } from '@shared/journal/records'
import { db } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'

/** Unlocks a drive on this computer. Rejects rather than store the passphrase in the clear. */
export async function storePassphrase(accountId: string, passphrase: string): Promise<void> {
  const protectedText = await bridge.invoke('renderer->main:protectPassphrase', passphrase)
  if (!protectedText) throw new Error('The passphrase could not be protected')
  await db.linkedAccounts.update(accountId, { passphrase: protectedText })
}

/** The plain passphrase, for the moment it is needed; null while the drive is locked. */
export async function readPassphrase({
  passphrase,
}: Pick<LinkedAccount, 'passphrase'>): Promise<string | null> {
  return passphrase ? bridge.invoke('renderer->main:unprotectPassphrase', passphrase) : null
}
