import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { findBrowsers } from '../host/platform/chromium/findBrowser.js'

const INSTALL_COMMANDS = {
  darwin: 'brew install --cask google-chrome',
  win32: 'winget install Google.Chrome',
  linux: 'sudo apt-get update && sudo apt-get install -y chromium',
}

const isRootOnDebian = process.getuid?.() === 0 && existsSync('/etc/debian_version')

/** A failure is not the end: one unreachable package source fails an update that served its turn. */
function aptGet(...args) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  // A machine that has just started may still be installing its own updates.
  spawnSync('apt-get', ['-o', 'DPkg::Lock::Timeout=120', ...args], { stdio: 'inherit', env })
}

/** Installs Debian's Chromium when there is no browser and we are root; otherwise says how. */
export function ensureBrowser() {
  if (findBrowsers().length > 0) return
  if (process.env.RIDEVA_BROWSER) {
    console.error(`RIDEVA_BROWSER names ${process.env.RIDEVA_BROWSER}, which cannot be run.`)
    process.exit(1)
  }
  if (isRootOnDebian) {
    aptGet('update')
    aptGet('install', '-y', 'chromium')
    if (findBrowsers().length > 0) return
  }
  const command = INSTALL_COMMANDS[process.platform] ?? INSTALL_COMMANDS.linux
  console.error(`Rideva needs Chromium, Chrome or Edge. Install one with:\n\n  ${command}\n`)
  process.exit(1)
}

/** Linux has desktops only where one of these names a display. */
export function requireDisplay() {
  const { DISPLAY, WAYLAND_DISPLAY, RIDEVA_HEADLESS } = process.env
  if (process.platform !== 'linux' || DISPLAY || WAYLAND_DISPLAY || RIDEVA_HEADLESS === '1') return
  console.error(
    'There is no display to open the window on. Run this in a desktop session, or without one by:\n\n' +
      '  xvfb-run npm start\n\n' +
      'which needs the packages xvfb and xauth.',
  )
  process.exit(1)
}

/** For the scenarios with a real window and real keys. Without these programs they are skipped. */
export function ensureDisplay() {
  if (!isRootOnDebian || spawnSync('which', ['Xvfb', 'xdotool']).status === 0) return
  aptGet('update')
  aptGet('install', '-y', 'xvfb', 'xdotool')
}
