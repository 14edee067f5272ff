import { expect, test } from '../standins'
import { runBuiltWorker } from './builtWorker'
import { addJournal } from './journal'

test('the built worker loads, reads its settings and pulls a drive', async ({ app, standIns }) => {
  const journal = addJournal(standIns, 'sync')
  journal.drive?.add({ text: '<p>From another device</p>' })
  expect(await runBuiltWorker(app, journal)).toMatchObject({
    entries: 1,
    log: ['Sync drive: Started', 'Sync drive: Finished without errors'],
  })
})
