/*
 * Imports a file of 200 dated notes through the host and checks that the page gets them in the
 * file's order, and that the answer it gives for one of them comes back in the host's list of
 * errors.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from '../harness'

test('entries cross the bridge in order, and a failed save comes back', async ({ app, page }) => {
  const days = Array.from({ length: 200 }, (_, day) => new Date(Date.UTC(2020, 0, day + 1)))
  const notes = days.map((date) => `<note><created>${date.toISOString()}</created></note>`)
  const file = join(app.files, 'notes.enex')
  writeFileSync(file, `<en-export>${notes.join('')}</en-export>`)
  const dates = await page.evaluateHandle(() => {
    const received: Date[] = []
    window.ridevaBridge.on('main->renderer:importEntry', ({ ticket, entryContent }) => {
      // push returns the new length, so the 150th entry is answered with 'failed', which is index
      // 150 below, counted from one. The 50 after it must still arrive.
      const outcome = received.push(entryContent.entryDate) === 150 ? 'failed' : 'whole'
      void window.ridevaBridge.invoke('renderer->main:acknowledgeImportEntry', { ticket, outcome })
    })
    return received
  })

  await app.answerDialog(file)
  const picked = await app.invoke('renderer->main:pickFile', { linkedAccountId: 'default' })
  if (!picked.status) throw new Error(picked.errorCode)
  const errors = await app.invoke('renderer->main:importFile', { ...picked, linkedAccountId: '' })

  expect(errors).toEqual([
    { errorCode: 'error.errorMessageImportFailed', name: 'Evernote', index: 150 },
  ])
  expect(await dates.jsonValue()).toEqual(days)
})
