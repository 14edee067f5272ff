// Plain JavaScript, because the start and test scripts need it before anything is built.
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const COMMANDS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
]
const MAC_APPLICATIONS = ['Chromium', 'Google Chrome', 'Microsoft Edge']
const WINDOWS_PROGRAMS = [
  'Chromium/Application/chrome.exe',
  'Google/Chrome/Application/chrome.exe',
  'Microsoft/Edge/Application/msedge.exe',
]

function candidates(preferred) {
  const { env } = process
  if (env.RIDEVA_BROWSER) return [env.RIDEVA_BROWSER]
  const searched = (env.PATH ?? '').split(delimiter).filter(Boolean)
  const programFolders = [env.LOCALAPPDATA, env.PROGRAMFILES, env['PROGRAMFILES(X86)']].filter(
    Boolean,
  )
  return [
    ...(preferred ? [preferred] : []),
    ...COMMANDS.flatMap((command) => searched.map((folder) => join(folder, command))),
    ...MAC_APPLICATIONS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`),
    ...WINDOWS_PROGRAMS.flatMap((program) => programFolders.map((folder) => join(folder, program))),
  ]
}

/** The path of an installed Chromium, Chrome or Edge. Only `RIDEVA_BROWSER` beats `preferred`. */
export function findBrowser(preferred) {
  return candidates(preferred).find((path) => existsSync(path))
}
