/*
 * Writes an entry while the browser logs its network use, then expects the loopback address to be
 * the only host in that log.
 */
import { startEntry } from '../editor/entryEditor'
import { expect, test } from '../harness'
import { contactedHosts } from '../harness/netLog'

test('with no service named, writing an entry contacts nobody', async ({ launch }, testInfo) => {
  const log = testInfo.outputPath('network.json')
  const app = await launch({ env: { RIDEVA_BROWSER_ARGS: `--log-net-log=${log}` } })
  const editor = await startEntry(app)
  await editor.type('A mispeled word wakes the spell checker. ')
  await editor.done()
  // The log is read after the browser has ended, when nothing more is added to it.
  await app.quit()

  expect(contactedHosts(log)).toEqual(['127.0.0.1'])
})
