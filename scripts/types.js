// Type-checks the named folders, or all of them. Each has the globals of its own runtime only.
import { run } from './run.js'

const FOLDERS = ['shared', 'i18n', 'host', 'window', 'ziduruve3', 'e2e', 'bench']
const WITH_COMPONENTS = ['window', 'ziduruve3']

const requested = process.argv.slice(2)
for (const folder of requested.length > 0 ? requested : FOLDERS) {
  run(WITH_COMPONENTS.includes(folder) ? 'vue-tsc' : 'tsc', ['-p', folder])
  // The one part of the host that runs in the page.
  if (folder === 'host') run('tsc', ['-p', 'host/platform/chromium/page'])
}
