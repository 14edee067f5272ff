/*
 * Extends Playwright's `test` with a server of the built pages, shared by the tests of a worker,
 * and with an opener that collects a page's errors and checks them after the test.
 */
import { test as base, expect } from '@playwright/test'
import { type AnyCommands, FramePage } from './framePage'
import { BUILT_PAGES, serveFolder } from './staticServer'
import { browserOptions } from './systemBrowser'

interface TestFixtures {
  /** Opens a page by its path under `/ziduruve3/`. An uncaught error in it fails the test. */
  openFrame<Commands = AnyCommands>(path: string): Promise<FramePage<Commands>>
}

export const test = base.extend<TestFixtures, { origin: string }>({
  launchOptions: [browserOptions(), { scope: 'worker' }],
  origin: [
    async ({}, use) => {
      const server = await serveFolder(BUILT_PAGES)
      await use(server.origin)
      await server.close()
    },
    { scope: 'worker' },
  ],
  // The slash at the end matters: "preview/index.html" resolves below this folder, while a path
  // with a leading slash would leave it.
  baseURL: ({ origin }, use) => use(`${origin}/ziduruve3/`),
  async openFrame({ page }, use) {
    const errors: string[] = []
    page.on('pageerror', (error) => errors.push(error.message))
    await use((path) => FramePage.open(page, path))
    expect(errors).toEqual([])
  },
})

export { expect }
