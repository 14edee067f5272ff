/*
 * Prepares browser, display programs and packages, then runs the checks in turn until one fails.
 */
import { ensureBrowser, ensureDisplay } from './browser.js'
import { installPackages } from './install.js'
import { run } from './run.js'

ensureBrowser()
ensureDisplay()
await installPackages()
for (const step of ['types', 'lint', 'format:check', 'layers', 'unused', 'test:unit', 'test:e2e']) {
  run('npm', ['run', step])
}
