import { existsSync } from 'node:fs'
import { findBrowser } from '../host/platform/chromium/findBrowser.js'
import { run } from './run.js'

const INSTALL_COMMANDS = {
  darwin: 'brew install --cask google-chrome',
  win32: 'winget install Google.Chrome',
  linux: 'sudo apt-get update && sudo apt-get install -y chromium',
}

/** Installs Debian's Chromium when there is no browser and we are root; otherwise says how. */
export function ensureBrowser() {
  if (findBrowser()) return
  if (process.env.RIDEVA_BROWSER) {
    console.error(`RIDEVA_BROWSER names ${process.env.RIDEVA_BROWSER}, which does not exist.`)
    process.exit(1)
  }
  if (process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    run('apt-get', ['update'])
    run('apt-get', ['install', '-y', 'chromium'], { DEBIAN_FRONTEND: 'noninteractive' })
    if (findBrowser()) return
  }
  const command = INSTALL_COMMANDS[process.platform] ?? INSTALL_COMMANDS.linux
  console.error(`Rideva needs Chromium, Chrome or Edge. Install one with:\n\n  ${command}\n`)
  process.exit(1)
}
