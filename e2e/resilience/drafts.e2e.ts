import { setTimeout as delay } from 'node:timers/promises'
import { EntryEditor, startEntry } from '../editor/entryEditor'
import { storedRows } from '../editor/storedRows'
import { expect, test, type App } from '../harness'
import { browserPid } from './killing'

const SECOND = 1000

const ENDS: Record<string, (app: App) => Promise<unknown>> = {
  async 'a crash of everything'(app) {
    process.kill(-(await browserPid(app)), 'SIGKILL')
    await app.quit('SIGKILL')
  },
  async 'a crash of the browser'(app) {
    process.kill(-(await browserPid(app)), 'SIGKILL')
    await app.host.exited
  },
  'a crash of the host': (app) => app.quit('SIGKILL'),
  'the end of the desktop session': (app) => app.quit('SIGTERM'),
  'a closed terminal': (app) => app.quit('SIGHUP'),
}

for (const [name, end] of Object.entries(ENDS)) {
  test(`what was written until a second before ${name} is open again`, async ({ app }) => {
    let editor = await startEntry(app)
    await editor.type('Dear diary')
    await editor.choose('Activity', 'Cycling')
    await editor.text.click()
    await editor.type(', today')
    await delay(SECOND)
    await end(app)

    await app.start()
    editor = await new EntryEditor(app).ready()
    await expect(editor.text).toHaveText('Dear diary, today')
    await editor.type(' I rode')
    await editor.button('Close').click()
    await editor.answer('Unsaved Changes', 'Save')
    await editor.gone()
    expect(await storedRows(app.page, 'entriesV1')).toMatchObject([
      { text: '<p dir="auto">Dear diary, today I rode</p>', mood: 5 },
    ])

    await app.restart()
    await expect(app.page.getByRole('option')).toContainText('today I rode')
    await expect(app.page.getByRole('dialog')).toHaveCount(0)
  })
}
