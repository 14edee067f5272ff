// Ends the process when Node is too old. Any release that knows modules can read this file.
import { readFileSync } from 'fs'

const { engines } = JSON.parse(readFileSync(new URL('../package.json', import.meta.url), 'utf8'))
const oldest = engines.node.replace('>=', '')

if (oldest.localeCompare(process.versions.node, 'en', { numeric: true }) > 0) {
  console.error(
    `Rideva needs Node ${oldest} or newer, and this is Node ${process.versions.node}.\n` +
      'Get a newer one from https://nodejs.org or your package manager.',
  )
  process.exit(1)
}
