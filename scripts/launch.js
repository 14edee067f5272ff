// Installs and builds what is missing or stale, then becomes the host, so that signals reach it.
import { ensureBrowser, requireDisplay } from './browser.js'
import { installPackages } from './install.js'
import { run } from './run.js'

requireDisplay()
ensureBrowser()
await installPackages()
run('node', ['scripts/build.js'])
await import('../.output/host/main.js')
