/*
 * Times the launch of the app with a large journal against a launch of the same app that loads a
 * nearly empty page from a local server. Both installations are prepared and quit first, because
 * the timing starts and quits them again in each round.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { launchApp } from '../../e2e/harness/app'
import { compare, defineBenchmark } from '../measure'
import { largeJournal } from './largeJournal'
import { timeLaunch } from './timeLaunch'

/**
 * The attribute is required: the timing waits for an element that carries it and reads when that
 * was painted.
 */
const BLANK_PAGE = '<!doctype html><head></head><p elementtiming="blank">.</p>'

/** Launch to the painted timeline of a large journal, against the same host with a blank page. */
export default defineBenchmark({
  unit: 'ms',
  limit: 1.75,
  async run() {
    const large = await largeJournal()
    const server = createServer((_, reply) => {
      // Each request gets this page, whatever its path.
      reply.setHeader('content-type', 'text/html').end(BLANK_PAGE)
    }).listen(0, '127.0.0.1')
    // Port 0 lets the system choose, so the address is known only once the server listens.
    await once(server, 'listening')
    const { port } = server.address() as AddressInfo
    const blank = await launchApp({ env: { RIDEVA_DEV_SERVER: `http://127.0.0.1:${port}` } })
    try {
      // Launching has already started it, and a timed start needs it stopped.
      await blank.quit()
      return await compare(
        7,
        () => timeLaunch(large),
        () => timeLaunch(blank),
      )
    } finally {
      await blank.dispose()
      server.close()
    }
  },
})
