/*
 * Extends Playwright's `test` so that scenarios run against the built application. `page` is taken
 * from `app`, and `app` from `launch`, so a test that names only `page` still gets an installation
 * that is started before it and removed after it.
 */
import { test as base } from '@playwright/test'
import { launchApp, type App } from './app'
import type { LaunchOptions } from './installation'

export { expect } from '@playwright/test'
export { ORIGIN, type App } from './app'

interface Fixtures {
  /** How `app` is launched; set with `test.use`. */
  appOptions: LaunchOptions
  /** Launches one more installation, which is removed after the test. */
  launch: (options?: LaunchOptions) => Promise<App>
  /**
   * Separate from what the test launches itself through `launch`.
   */
  app: App
}

export const test = base.extend<Fixtures>({
  appOptions: [{}, { option: true }],

  launch: async ({}, use, testInfo) => {
    const apps: App[] = []
    await use(async (options) => {
      const app = await launchApp(options)
      apps.push(app)
      return app
    })
    for (const [index, app] of apps.entries()) {
      // Window and log are captured before `dispose`, which quits the application. The window may
      // already be gone, so a failed screenshot is ignored and cannot keep the installation from
      // being removed.
      if (testInfo.status !== testInfo.expectedStatus) {
        const path = testInfo.outputPath(`window-${index}.png`)
        await app.page.screenshot({ path, timeout: 10_000 }).catch(() => {})
        await testInfo.attach('log', { body: [...app.errors, app.host.output].join('\n') })
      }
      await app.dispose()
    }
  },

  app: async ({ launch, appOptions }, use) => use(await launch(appOptions)),
  page: async ({ app }, use) => use(app.page),
})
