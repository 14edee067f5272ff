// Opens a development build, on a user-data folder of its own, whose window reloads as you edit.
import { join } from 'node:path'
import { ensureBrowser, requireDisplay } from './browser.js'
import { installPackages } from './install.js'
import { projectRoot, run } from './run.js'

requireDisplay()
ensureBrowser()
await installPackages()
run('node', ['scripts/build.js', 'host', 'ziduruve3'])

const { createServer } = await import('vite')
const server = await createServer({
  configFile: join(projectRoot, 'vite.config.ts'),
  // The host proxies the pages; only the socket for hot updates goes straight to this server.
  server: { host: '127.0.0.1', hmr: { host: '127.0.0.1', port: 24678 } },
})
await server.listen()

process.env.RIDEVA_DEV_SERVER = `http://127.0.0.1:${server.httpServer.address().port}`
process.env.RIDEVA_PRODUCTION = 'false'
await import('../.output/host/main.js')
