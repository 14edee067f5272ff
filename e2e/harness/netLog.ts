import { readFileSync } from 'node:fs'

interface NetLog {
  constants: { logEventTypes: Record<string, number> }
  events: { type: number; params?: { host?: string; address?: string } }[]
}

/** Every name that the browser looked up and every address that it connected to, by its log. */
export function contactedHosts(path: string): string[] {
  const { constants, events }: NetLog = JSON.parse(readFileSync(path, 'utf8'))
  const { HOST_RESOLVER_MANAGER_JOB, TCP_CONNECT_ATTEMPT } = constants.logEventTypes
  const contacts = events
    .filter(({ type }) => type === HOST_RESOLVER_MANAGER_JOB || type === TCP_CONNECT_ATTEMPT)
    .flatMap(({ params }) => params?.host ?? params?.address ?? [])
  return [...new Set(contacts.map((contact) => contact.replace(/:\d+$/, '')))]
}
