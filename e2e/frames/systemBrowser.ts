import { findBrowsers } from '@host/platform/chromium/findBrowser.js'
import type { LaunchOptions } from '@playwright/test'

/** The installed browser: Playwright's own downloads are never needed. */
export function browserOptions(): LaunchOptions {
  return { executablePath: findBrowsers()[0] }
}
