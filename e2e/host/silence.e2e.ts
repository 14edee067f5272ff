import { readFileSync } from 'node:fs'
import { startEntry } from '../editor/entryEditor'
import { expect, test } from '../harness'

interface NetLog {
  constants: { logEventTypes: Record<string, number> }
  events: { type: number; params?: { host?: string; address?: string } }[]
}

/** Every name that the browser looked up and every address that it connected to. */
function contactsIn(path: string): string[] {
  const { constants, events }: NetLog = JSON.parse(readFileSync(path, 'utf8'))
  const { HOST_RESOLVER_MANAGER_JOB, TCP_CONNECT_ATTEMPT } = constants.logEventTypes
  return events
    .filter(({ type }) => type === HOST_RESOLVER_MANAGER_JOB || type === TCP_CONNECT_ATTEMPT)
    .flatMap(({ params }) => params?.host ?? params?.address ?? [])
}

test('with no service named, writing an entry contacts nobody', async ({ launch }, testInfo) => {
  const log = testInfo.outputPath('network.json')
  const app = await launch({ env: { RIDEVA_BROWSER_ARGS: `--log-net-log=${log}` } })
  const editor = await startEntry(app)
  await editor.type('A mispeled word wakes the spell checker. ')
  await editor.done()
  await app.quit()

  const hosts = contactsIn(log).map((contact) => contact.replace(/:\d+$/, ''))
  expect([...new Set(hosts)]).toEqual(['127.0.0.1'])
})
