// Ends the process when Node is too old. Any release that knows modules can read this file.
const { node } = process.versions
const [major, minor] = node.split('.').map(Number)

if (major < 20 || major === 21 || (major === 20 && minor < 19) || (major === 22 && minor < 12)) {
  console.error(
    `Rideva needs Node 20 (from 20.19 on), 22 (from 22.12 on) or newer. This is Node ${node}.\n` +
      'Get a newer one from https://nodejs.org or your package manager.',
  )
  process.exit(1)
}
