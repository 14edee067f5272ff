// Plain JavaScript, because the start and test scripts need it before anything is built.
import { accessSync, constants, realpathSync, statSync } from 'node:fs'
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

function candidates() {
  const { env } = process
  if (env.RIDEVA_BROWSER) return [env.RIDEVA_BROWSER]
  const searched = (env.PATH ?? '').split(delimiter).filter(Boolean)
  const programFolders = [env.LOCALAPPDATA, env.PROGRAMFILES, env['PROGRAMFILES(X86)']].filter(
    Boolean,
  )
  return [
    ...COMMANDS.flatMap((command) => searched.map((folder) => join(folder, command))),
    ...MAC_APPLICATIONS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`),
    ...WINDOWS_PROGRAMS.flatMap((program) => programFolders.map((folder) => join(folder, program))),
  ]
}

function canRun(path) {
  try {
    accessSync(path, constants.X_OK)
    // A folder counts as executable, also the application's that macOS shows as a file.
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** The paths of the installed Chromiums, Chromes and Edges, the one to try first at the front. */
export function findBrowsers() {
  const found = candidates().filter(canRun)
  // Several names and folders often lead to the same program.
  const programs = found.map((path) => realpathSync(path))
  return found.filter((_path, index) => programs.indexOf(programs[index]) === index)
}
