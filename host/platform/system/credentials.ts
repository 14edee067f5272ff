import type { Credentials } from '../desktopPlatform'

async function entryFor(account: string) {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // The other Linux store, the kernel's keyring, forgets everything at a reboot.
  return new AsyncEntry('Rideva Desktop', account, { linux: { store: 'secret-service' } })
}

export const systemCredentials: Credentials = {
  read: async (account) => (await (await entryFor(account)).getPassword()) ?? null,
  write: async (account, secret) => (await entryFor(account)).setPassword(secret),
}
