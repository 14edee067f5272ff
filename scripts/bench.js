/*
 * Runs the benchmarks on an up-to-date build, with this command's arguments.
 */
import { ensureBrowser } from './browser.js'
import { installPackages } from './install.js'
import { run } from './run.js'

ensureBrowser()
await installPackages()
run('node', ['scripts/build.js'])
run('tsx', ['bench/run.ts', ...process.argv.slice(2)])
