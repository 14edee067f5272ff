// Installs and builds what is missing or stale, then becomes the host, so that signals reach it.
import { ensureBrowser } from './browser.js'
import { installPackages } from './install.js'
import { run } from './run.js'

ensureBrowser()
installPackages()
run('node', ['scripts/build.js'])
await import('../.output/host/main.js')
